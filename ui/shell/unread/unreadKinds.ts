// Everything that can wait for the user. Tab, title, favicon, tray and user menu all read this table, so they agree.
import type { TrayMenuInfo } from '#host/types/tray.ts'
import type { IconName } from '#ui/kit/icons/icons.ts'
import { meetingInvitations } from '#ui/shell/unread/meetingInvitations.ts'
import { missedCalls } from '#ui/shell/unread/missedCalls.ts'
import { newVoicemails } from '#ui/shell/unread/newVoicemails.ts'
import { unreadChats } from '#ui/shell/unread/unreadChats.ts'
import { unreadSms } from '#ui/shell/unread/unreadSms.ts'
import { unreadThreads } from '#ui/shell/unread/unreadThreads.ts'
import { unreadTickets } from '#ui/shell/unread/unreadTickets.ts'
import { store } from '#ui/state/store.ts'
import type { NavigationTab } from '#ui/state/values.ts'

/** A line of the user menu. */
interface UnreadEntry {
  key: string
  icon: IconName
  text: string
  count: number
  open(): unknown
}

export interface UnreadKind {
  /** The tab whose badge counts this kind. */
  tab: NavigationTab
  count(): number
  /** The count without what the user has muted, where that can differ. */
  nonMuted?(): number
  /** What waits for anybody, the user or a colleague. The tab counts it apart. */
  waiting?(): number
  entries(): UnreadEntry[]
  /** What this kind adds to the tray's record. */
  tray?(): Partial<TrayMenuInfo>
}

/** In the order of the user menu. A new kind is a file beside this one and a line here. */
export const unreadKinds: readonly UnreadKind[] = [
  unreadChats,
  unreadThreads,
  unreadSms,
  missedCalls,
  newVoicemails,
  meetingInvitations,
  ...unreadTickets,
]

const sum = (of: (kind: UnreadKind) => number): number =>
  store.getters.isUserAuthenticated ? unreadKinds.reduce((total, kind) => total + of(kind), 0) : 0

const waiting = (kind: UnreadKind): number => kind.waiting?.() ?? 0

export const unreadOfTab = (tab: NavigationTab): number =>
  sum((kind) => (kind.tab === tab ? kind.count() : 0))
export const waitingOfTab = (tab: NavigationTab): number =>
  sum((kind) => (kind.tab === tab ? waiting(kind) : 0))
export const numberOfNotifications = (): number => sum((kind) => kind.count() + waiting(kind))
export const numberOfNotificationsNonMuted = (): number =>
  sum((kind) => (kind.nonMuted?.() ?? kind.count()) + waiting(kind))
