// Deletes a chat, with one colleague or a group, after asking.
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'

export const confirmDeletion = (title: MessageKey): Promise<boolean> =>
  useConfirmDialog().confirm({
    title: t(title),
    description: [t('chat.leave-delete-group-modal-message2'), t('chat.leave-delete-group-modal-message1')],
    confirmLabel: t('common.delete'),
    confirmVariant: 'danger',
  })

export async function deleteSession(sessionId: string, title: MessageKey): Promise<void> {
  if (await confirmDeletion(title)) ChatAPI.sessionDelete(sessionId)
}
