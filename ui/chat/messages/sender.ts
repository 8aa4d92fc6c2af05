// Who wrote a message.
import type { Message } from '#ui/chat/records/message.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { distinctName } from '#ui/state/directory/namesakes.ts'
import { store } from '#ui/state/store.ts'

export const senderOf = ({ from }: Message) => store.getters.getContactByUserId(from)

export function senderName(message: Message): string {
  const sender = senderOf(message)
  return sender instanceof Contact ? distinctName(sender) : `(${t('chat.deleted')}) ${sender?.name ?? ''}`
}
