// The file of a file or voice message.
import type { StoredFile } from '#ui/files/fileService.wire.ts'
import { isRecord, parseJson } from '#ui/foundation/checks.ts'
import { hasForm, type Form } from '#ui/foundation/forms.ts'
import { logger } from '#ui/foundation/logger.ts'
import { withoutPiledAccentsInJson } from '#ui/foundation/texts/piledAccents.ts'

export const MessageFileType = {
  IMAGE: 'image',
  GIF: 'gif',
  VIDEO: 'video',
  AUDIO: 'audio',
  PDF: 'pdf',
  OTHER: 'other',
} as const
export type MessageFileType = (typeof MessageFileType)[keyof typeof MessageFileType]

/** A file as the file service knows it or, until it does, with the local file. */
export interface FileRecord extends StoredFile {
  content?: Blob
  uploading?: boolean
  /** The local file, where it came from the clipboard or a draft. */
  dataUrl?: string
}

/** Stands in place of a record that can't be read. */
const INVALID_FILE = 'invalid'

export function getFileType({ type: mimeType }: { type: string }): MessageFileType {
  const [type, subtype] = mimeType.split('/')
  if (type === 'audio' || type === 'video') return type
  if (type === 'image') return subtype === 'gif' ? MessageFileType.GIF : MessageFileType.IMAGE
  return mimeType === 'application/pdf' ? MessageFileType.PDF : MessageFileType.OTHER
}

const FILE: Form = {
  maybeTexts: ['id', 'name', 'type', 'thumbnail', 'thumb_dim'],
  numbers: ['size', 'thumb_size'],
}

/** The file service's answer to an upload, as all others know such a record. */
export function readAnswer(text: string): string {
  const file = parseJson(text)
  return hasForm(file, FILE) ? JSON.stringify(file) : text
}

/** On the wire and in the local store a file's record is JSON text. */
export function decodeFile(content: unknown): unknown {
  if (isRecord(content) && Object.keys(content).length > 0) return content
  if (typeof content !== 'string' || content === '' || content === INVALID_FILE) return INVALID_FILE
  try {
    const file: unknown = JSON.parse(withoutPiledAccentsInJson(content))
    hasForm(file, FILE)
    return file
  } catch (error) {
    // The error's message would quote the content.
    logger.chat.error('Failed to parse file content', { error: (error as Error).name })
    return INVALID_FILE
  }
}
