// What the menu of a thread offers.
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { deleteThread } from '#ui/chat/threads/deleteThread.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { store } from '#ui/state/store.ts'
import { entriesOf, type MenuEntry } from '#ui/widgets/contextMenu/entries.ts'
import type { ContextMenuSlots } from '#ui/widgets/contextMenu/slots.ts'

export function threadEntries({
  thread,
  chatSession,
}: ContextMenuSlots['threadOptionsContextMenuData']): MenuEntry[] {
  const ids = [chatSession.id, thread.id] as const
  const isAdmin = chatSession.group?.admin === store.state.currentUser.user_id
  return entriesOf([
    thread.muted
      ? { text: t('call.unmute'), icon: 'bell', choose: () => ChatAPI.sessionThreadUnmute(...ids) }
      : { text: t('call.mute'), icon: 'bell-off', choose: () => ChatAPI.sessionThreadMute(...ids) },
    isAdmin && {
      text: t('common.delete'),
      icon: 'trash',
      isDanger: true,
      choose: () => deleteThread(thread),
    },
  ])
}
