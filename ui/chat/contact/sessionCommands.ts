// What the menus of a chat with one colleague and of a group have in common.
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { store } from '#ui/state/store.ts'
import type { MaybeEntry } from '#ui/widgets/contextMenu/entries.ts'

export function pinEntry({ id, pinned_timestamp }: ChatSession): MaybeEntry {
  if (!store.state.chat.features.pinSessionEnabled) return false
  return pinned_timestamp
    ? { text: t('chat.unpin-chat'), icon: 'pin-off', choose: () => ChatAPI.sessionUnpin(id) }
    : { text: t('chat.pin-chat'), icon: 'pin', choose: () => ChatAPI.sessionPin(id) }
}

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
