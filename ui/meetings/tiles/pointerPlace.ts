// Where a pointer is in a video, in the picture's own pixels. It is fitted into its element; beside it they go on.
export function placeIn(
  { videoWidth, videoHeight }: Pick<HTMLVideoElement, 'videoWidth' | 'videoHeight'>,
  box: Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>,
  { clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>,
): { x: number; y: number } | undefined {
  const scale = Math.min(box.width / videoWidth, box.height / videoHeight)
  // Before the first picture there is no size.
  if (!(scale > 0 && scale < Infinity)) return undefined
  const left = box.left + (box.width - videoWidth * scale) / 2
  const top = box.top + (box.height - videoHeight * scale) / 2
  return { x: Math.round((clientX - left) / scale), y: Math.round((clientY - top) / scale) }
}
