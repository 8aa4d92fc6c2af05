// Begins a group chat with the colleagues of a conference; the user completes it on the page for new groups.
import type { Conference } from '#ui/calls/engine/records/conference.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { useGroupChatStore } from '#ui/state/groupChat.ts'
import { openRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { store } from '#ui/state/store.ts'

export function setupGroupChat({ participants, name }: Conference): void {
  const { contacts, currentUser } = store.state
  const colleagues = [...new Set(participants.map(({ cid }) => cid))]
    .filter((cid) => cid !== currentUser.extension)
    .flatMap((cid) => contacts?.getByExtension(cid) ?? [])
  if (colleagues.length === 0) {
    toast.warning(t('conference.add-participants-before-creating-group-chat'))
    return
  }
  const group = useGroupChatStore()
  group.setParticipants(colleagues)
  group.setName(name)
  void openRoute({ name: RouteNames.HOME_GROUP_CHAT_TAB })
}
