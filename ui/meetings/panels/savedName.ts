// The name under which a file of a meeting's chat is saved: its address may end without an extension.

const extensions: Record<string, string> = {
  'application/pdf': '.pdf',
  'image/jpeg': '.jpg',
  'image/png': '.png',
  'image/gif': '.gif',
  'image/webp': '.webp',
  'video/mp4': '.mp4',
  'video/webm': '.webm',
  'video/ogg': '.ogg',
  'video/quicktime': '.mov',
  'video/x-matroska': '.mkv',
}

export const savedName = (name: string, type: string): string =>
  name.includes('.') ? name : name + (extensions[type] ?? '')
