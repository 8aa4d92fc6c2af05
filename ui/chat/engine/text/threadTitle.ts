// What lists and notifications call a thread.
import { formatMentionMessage } from '#ui/chat/engine/text/mentions.ts'
import { DeletedParentMsgThreadTitle, type Thread } from '#ui/chat/records/thread.ts'
import { t } from '#ui/foundation/internationalisation.ts'

export const threadTitle = ({ name }: Thread): string =>
  name && name !== DeletedParentMsgThreadTitle ? formatMentionMessage(name) : t('chat.message-deleted')
