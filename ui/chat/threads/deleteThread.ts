// Deletes a thread for everyone, after asking, and what the user was writing in it.
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { forgetReplies } from '#ui/chat/engine/firstReplies.ts'
import { threadTitle } from '#ui/chat/engine/text/threadTitle.ts'
import type { Thread } from '#ui/chat/records/thread.ts'
import { drafts } from '#ui/foundation/drafts.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'

export async function deleteThread(thread: Thread): Promise<void> {
  const isConfirmed = await useConfirmDialog().confirm({
    title: t('chat.delete-thread'),
    about: threadTitle(thread),
    description: `${t('chat.delete-thread-modal-header')} ${t('chat.action-cannot-be-undone')}`,
    confirmLabel: t('common.delete'),
    confirmVariant: 'danger',
  })
  if (!isConfirmed) return
  for (const kept of [drafts.thread, drafts.threadMentions, drafts.voice]) kept.delete(thread.id)
  forgetReplies(thread.id)
  ChatAPI.sessionThreadDelete(thread.session_id, thread.id)
}
