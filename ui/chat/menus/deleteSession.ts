// Deletes a chat, with one colleague or a group, after asking.
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { distinctChatName } from '#ui/chat/engine/text/chatNames.ts'
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { store } from '#ui/state/store.ts'

/** The name of the chat's colleague or group. */
export function chatName(sessionId: string): string | undefined {
  const chat = store.getters.chatSessions.find(({ id }) => id === sessionId)
  return chat && distinctChatName(chat)
}

export const confirmDeletion = (sessionId: string, title: MessageKey): Promise<boolean> =>
  useConfirmDialog().confirm({
    title: t(title),
    about: chatName(sessionId),
    description: [t('chat.leave-delete-group-modal-message2'), t('chat.leave-delete-group-modal-message1')],
    confirmLabel: t('common.delete'),
    confirmVariant: 'danger',
  })

export async function deleteSession(sessionId: string, title: MessageKey): Promise<void> {
  if (await confirmDeletion(sessionId, title)) ChatAPI.sessionDelete(sessionId)
}
