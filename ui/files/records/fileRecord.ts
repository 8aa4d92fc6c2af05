// The file of a file or voice message.
import type { StoredFile } from '#ui/files/fileService.wire.ts'
import { isRecord } from '#ui/foundation/checks.ts'
import { logger } from '#ui/foundation/logger.ts'
import { withoutTowersInJson } from '#ui/foundation/texts/towers.ts'

export const MessageFileType = {
  IMAGE: 'image',
  GIF: 'gif',
  VIDEO: 'video',
  AUDIO: 'audio',
  PDF: 'pdf',
  OTHER: 'other',
} as const
export type MessageFileType = (typeof MessageFileType)[keyof typeof MessageFileType]

/** As the file service knows it; until it does, with the local file. */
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

/** On the wire and in the local store a file's record is JSON text. */
export function decodeFile(content: unknown): unknown {
  if (isRecord(content) && Object.keys(content).length > 0) return content
  if (typeof content !== 'string' || content === '' || content === INVALID_FILE) return INVALID_FILE
  try {
    return JSON.parse(withoutTowersInJson(content))
  } catch (error) {
    // The error's message would quote the content.
    logger.chat.error('Failed to parse file content', { error: (error as Error).name })
    return INVALID_FILE
  }
}
