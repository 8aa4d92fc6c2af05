// Deletes a thread for everyone, after asking.
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'

export async function deleteThread(sessionId: string, threadId: string): Promise<void> {
  const isConfirmed = await useConfirmDialog().confirm({
    title: t('chat.delete-thread'),
    description: `${t('chat.delete-thread-modal-header')} ${t('chat.action-cannot-be-undone')}`,
    confirmLabel: t('common.delete'),
    confirmVariant: 'danger',
  })
  if (isConfirmed) ChatAPI.sessionThreadDelete(sessionId, threadId)
}
