// The SMS conversations with messages that the user hasn't read.
import { tLabel } from '#ui/foundation/internationalisation.ts'
import type { UnreadKind } from '#ui/shell/unread/unreadKinds.ts'
import { readableNumber } from '#ui/state/directory/phoneNumber.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { NavigationTab } from '#ui/state/values.ts'

const sessions = () => store.getters['sms/formattedUnreadSmsSessions']

export const unreadSms: UnreadKind = {
  tab: NavigationTab.SMS,
  count: () => store.getters['sms/numberOfUnreadMessages'],
  entries: () =>
    sessions().map(({ id, name, remote_number, unread }) => ({
      key: `sms-${id}`,
      icon: 'smartphone',
      text: `${tLabel('navigation.sms')} ${name || readableNumber(remote_number)}`,
      count: unread,
      open: () => dispatch('sms/selectConversation', id),
    })),
  tray: () => ({ unreadSmsSessions: sessions() }),
}
