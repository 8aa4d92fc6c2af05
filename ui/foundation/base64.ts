// Reads Base64, the text form in which some files travel.

/** The browser's own decoder takes a tenth of the time, but not every browser has one. */
const { fromBase64 } = Uint8Array as { fromBase64?: (text: string) => Uint8Array<ArrayBuffer> }

/** Throws for what is no Base64. The loop is a plain one, since `Uint8Array.from` with a function takes many times as long. */
export function base64ToBytes(text: string): Uint8Array<ArrayBuffer> {
  if (fromBase64) return fromBase64(text)
  const characters = atob(text)
  const bytes = new Uint8Array(characters.length)
  for (let at = 0; at < bytes.length; at++) bytes[at] = characters.charCodeAt(at)
  return bytes
}
