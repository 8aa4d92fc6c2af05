// Where a pointer is in a video, in the picture's own pixels. The picture is fitted into its element, and beside it the
// numbers go on.
export function placeIn(
  { videoWidth, videoHeight }: Pick<HTMLVideoElement, 'videoWidth' | 'videoHeight'>,
  box: Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>,
  { clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>,
): { x: number; y: number } | undefined {
  const scale = Math.min(box.width / videoWidth, box.height / videoHeight)
  // The picture's size is unknown until its first frame has come.
  if (!(scale > 0 && scale < Infinity)) return undefined
  const left = box.left + (box.width - videoWidth * scale) / 2
  const top = box.top + (box.height - videoHeight * scale) / 2
  return { x: Math.round((clientX - left) / scale), y: Math.round((clientY - top) / scale) }
}
