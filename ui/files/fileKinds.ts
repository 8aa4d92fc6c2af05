// The kinds of files: the icon of each, its label in a line, and the box of its picture.
import type { MessageKey } from '#ui/foundation/internationalisation.ts'
import type { IconName } from '#ui/kit/icons/icons.ts'

const labels = new Map<string, MessageKey>([
  ['audio', 'chat.audio-message'],
  ['image', 'chat.photo-message'],
  ['video', 'chat.video-message'],
  ['gif', 'chat.gif-message'],
  ['other', 'chat.file-message'],
])

export const FileMessageTypeTranslation = {
  getTranslationName: (kind: string): MessageKey => labels.get(kind) ?? 'chat.file-message',
  isTranslatable: (kind: string): boolean => labels.has(kind),
}

/** Takes a kind or a MIME type. */
export function fileIcon(type: string): IconName {
  if (/^(?:image|gif)/.test(type)) return 'image'
  if (type.startsWith('video')) return 'film'
  if (type.startsWith('audio')) return 'music'
  return type.endsWith('pdf') ? 'file-text' : 'file'
}

const THUMBNAIL_BOX_PX = 350

/** Width and height, fitted into the largest box that a picture in a bubble has. */
export function resizeDimensions(size: readonly (number | string)[]): [width: number, height: number] {
  const [width = NaN, height = NaN] = size.map((side) => Number.parseInt(String(side), 10))
  const longer = Math.max(width, height, THUMBNAIL_BOX_PX)
  return [(width * THUMBNAIL_BOX_PX) / longer, (height * THUMBNAIL_BOX_PX) / longer]
}
