// Whether a picked file is a picture that can be used: of a known type, truly of that type, and large enough.
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'

const MIN_WIDTH = 640
const MIN_HEIGHT = 360

/** Whether the bytes are there at a place. A place below zero counts from the end. */
const has = (bytes: Uint8Array, at: number, expected: readonly number[]) =>
  expected.every((byte, step) => bytes.at(at + step) === byte)

const isJPEG = (bytes: Uint8Array): boolean =>
  has(bytes, 0, [0xff, 0xd8, 0xff]) && has(bytes, -2, [0xff, 0xd9])

const isPNG = (bytes: Uint8Array): boolean =>
  has(bytes, 0, [0x89, 0x50, 0x4e, 0x47]) &&
  has(bytes, -12, [0, 0, 0, 0, 0x49, 0x45, 0x4e, 0x44, 0xae, 0x42, 0x60, 0x82])

const isWebP = (bytes: Uint8Array): boolean =>
  has(bytes, 0, [0x52, 0x49, 0x46, 0x46]) && has(bytes, 8, [0x57, 0x45, 0x42, 0x50])

const isWholeWebP = (bytes: Uint8Array) =>
  isWebP(bytes) && bytes.length >= new DataView(bytes.buffer).getUint32(4, true) + 8

const structures = new Map([
  ['image/jpeg', isJPEG],
  ['image/jpg', isJPEG],
  ['image/png', isPNG],
  ['image/webp', isWholeWebP],
])

function refuse(reason: MessageKey): false {
  toast.error(t(reason))
  return false
}

async function checkImageStructure(file: File): Promise<boolean> {
  const bytes = new Uint8Array(await file.arrayBuffer().catch(() => new ArrayBuffer(0)))
  return structures.get(file.type)?.(bytes) || refuse('files.file-content-does-not-match-image-type')
}

async function checkImageContent(file: File): Promise<boolean> {
  const picture = await createImageBitmap(file).catch(() => undefined)
  if (!picture) return refuse('files.file-content-does-not-match-image-type')
  const isLargeEnough = picture.width >= MIN_WIDTH && picture.height >= MIN_HEIGHT
  picture.close()
  return isLargeEnough || refuse('files.image-resolution-too-low')
}

/** A refusal shows one toast that says why. */
export async function validateImageFile(file: File): Promise<boolean> {
  if (!structures.has(file.type)) return refuse('files.file-type-not-supported')
  return (await checkImageStructure(file)) && checkImageContent(file)
}
