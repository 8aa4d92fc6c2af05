// How the avatar editor's slider and the side of its square go together. Sizes are in pixels of the image.

export const MIN_CROP = 100

/** The slider's place: 0 for a square as large as the image's shorter side, 1 for the smallest square. */
export const zoomOf = (side: number, shorterSide: number): number =>
  shorterSide > MIN_CROP ? Math.min(1, Math.max(0, (shorterSide - side) / (shorterSide - MIN_CROP))) : 0

export const sideAt = (zoom: number, shorterSide: number): number =>
  shorterSide - zoom * (shorterSide - MIN_CROP)
