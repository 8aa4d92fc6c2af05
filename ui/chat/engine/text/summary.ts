// A message in one line of plain text, as a quote shows it.
import { formatMentionMessage } from '#ui/chat/engine/text/mentions.ts'
import type { Message } from '#ui/chat/records/message.ts'
import { FileMessageTypeTranslation } from '#ui/files/fileKinds.ts'
import { t } from '#ui/foundation/internationalisation.ts'

export function summaryOf(message: Message): string {
  if (message.isVoiceType) return t('chat.voice-message')
  if (message.isMentionType) return formatMentionMessage(message.text)
  if (!message.isFileType) return message.isTextType ? message.text : ''
  if (!message.file) return t('chat.invalid-file')
  const { type, name } = message.file
  return FileMessageTypeTranslation.isTranslatable(type)
    ? t(FileMessageTypeTranslation.getTranslationName(type))
    : name
}
