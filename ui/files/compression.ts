// Shrinks a picture before it is sent.

const MAX_SIDE = 1080
const JPEG = { type: 'image/jpeg', quality: 0.7 }

/** Keeps the shape, and never enlarges. */
function fittedSize(width: number, height: number): [width: number, height: number] {
  const longest = Math.max(width, height, MAX_SIDE)
  const fit = (side: number) => Math.max(1, Math.floor((side * MAX_SIDE) / longest))
  return [fit(width), fit(height)]
}

/** The picture as a JPEG, or as it is where that is smaller. Fails for a file that is no picture. */
export async function getCompressedImage(image: File): Promise<File> {
  const bitmap = await createImageBitmap(image)
  const canvas = new OffscreenCanvas(...fittedSize(bitmap.width, bitmap.height))
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('No canvas to draw on')
  // JPEG has no transparency: what shows through would be black.
  pen.fillStyle = 'white'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  pen.imageSmoothingQuality = 'high'
  pen.drawImage(bitmap, 0, 0, canvas.width, canvas.height)
  bitmap.close()
  const jpeg = await canvas.convertToBlob(JPEG)
  if (jpeg.size > image.size) return image
  return new File([jpeg], `${image.name.replace(/\.\w+$/, '')}.jpg`, { type: JPEG.type })
}
