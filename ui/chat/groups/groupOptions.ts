// The menu of a group that the user is a member of.
import { leaveAndDeleteGroup, leaveGroup, transformIntoShared } from '#ui/chat/groups/groupCommands.ts'
import { muteEntry, pinEntry } from '#ui/chat/menus/conversationEntries.ts'
import { ChatGroupType, type ChatSession } from '#ui/chat/records/chatSession.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { store } from '#ui/state/store.ts'
import { entriesOf, type MenuEntry } from '#ui/widgets/contextMenu/entries.ts'

/** @param buttons the buttons of the header, where it has no room for them */
export function groupOptions(
  session: ChatSession,
  buttons: MenuEntry[],
  transferAdmin: () => void,
): MenuEntry[] {
  const { features } = store.state.chat
  const { id, group } = session
  const isAdmin = group?.admin === store.state.currentUser.user_id
  return entriesOf(
    buttons,
    [
      isAdmin &&
        features.assignAdminEnabled && {
          text: t('chat.transfer-admin'),
          icon: 'user-check',
          choose: transferAdmin,
        },
      features.pinSessionEnabled && pinEntry(session),
      features.muteGroupEnabled && muteEntry(session),
      isAdmin &&
        features.transformGroupEnabled &&
        group.group_type !== ChatGroupType.SHARED && {
          text: t('chat.transform-into-shared-group'),
          icon: 'globe',
          choose: () => transformIntoShared(id),
        },
    ],
    [
      features.leaveGroupEnabled && { text: t('chat.leave'), icon: 'log-out', choose: () => leaveGroup(id) },
      features.deleteSessionEnabled && {
        text: t('chat.leave-and-delete'),
        icon: 'delete',
        isDanger: true,
        choose: () => leaveAndDeleteGroup(id),
      },
    ],
  )
}
