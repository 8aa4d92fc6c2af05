// The tray's menu: ways into the main window, all that is unread, and the user's presence.
import type { MenuItemConstructorOptions } from 'electron'
import { getPresenceStatusName, plainStatuses } from '#host/customWindows/presence.ts'
import { phoneDndPicture, presencePicture, type ChosenStatus } from '#host/customWindows/tray/pictures.ts'
import type { TrayInfo } from '#host/customWindows/tray/trayInfo.ts'
import { PhoneDNDStatus, PresenceStatus } from '#host/types/presence.ts'
import type { TrayPushes } from '#host/types/tray.ts'
import { t, type TextKey } from '#host/services/i18n.ts'

/**
 * The name of the message fixes the types of its payload, so a wrong record for a message does not
 * compile.
 */
type Command = <Name extends keyof TrayPushes>(name: Name, ...payload: TrayPushes[Name]) => void

export interface TrayActions {
  /** Tells the main window, which stays where it is. */
  tell: Command
  /** Tells the main window, and brings it to the front first. */
  open: Command
  /**
   * Opens the pop-up that asks how long the status is to last. The tick stays where it was until
   * the main window reports the new status.
   */
  askForDuration: (status: ChosenStatus) => void
  /** Shows or hides the main window. Only macOS needs the item: there a click on the icon just opens the menu. */
  toggle?: { isInFront: boolean; click: () => void }
}

type Item = MenuItemConstructorOptions

const separator: Item = { type: 'separator' }

/** A single "&" would mark the item's access key and vanish. */
const asLabel = (text: string) => text.replaceAll('&', '&&')

/**
 * The ampersands are doubled last, so those inside the name are covered too. A menu shows plain
 * text, so the name must not be escaped as HTML: "O'Hara & Sons" with 2 unread becomes "O'Hara &&
 * Sons (2)".
 */
const label = (key: TextKey, count?: number, name = '') =>
  asLabel(t(key, { count, name, escapeValue: false }))

/**
 * Builds the whole template from the info and keeps nothing between calls, so a change shows only
 * once the caller builds the menu again. Signed out and without a toggle, what is left is the
 * notifications item, a separator and the item to quit.
 */
export function buildTrayMenu(info: TrayInfo, actions: TrayActions): Item[] {
  const { open, toggle } = actions
  const ifSignedIn = (...items: Item[]) => (info.userLoggedOut ? [] : items)
  return [
    ...(toggle
      ? [{ label: label(toggle.isInFront ? 'tray.hide' : 'tray.show'), click: toggle.click }, separator]
      : []),
    ...ifSignedIn(
      { label: label('tray.call'), click: () => open('onOpenDialerTab') },
      { label: label('tray.chat'), click: () => open('onOpenChatTab') },
      { label: label('tray.sms'), click: () => open('onOpenSmsTab') },
      separator,
    ),
    notifications(info, actions),
    ...ifSignedIn({ label: label('tray.presence'), submenu: presenceItems(info, actions) }),
    separator,
    { label: label('tray.quit'), role: 'quit' },
  ]
}

function notifications(info: TrayInfo, { open, tell }: TrayActions): Item {
  const { numberOfMissedCalls, numberOfVoicemails, numberOfMeetingInvites } = info
  const { unreadChatSessions, unreadSmsSessions, unreadThreads } = info
  // A count of zero gives an empty group, which below leaves neither an item nor a separator.
  const counted = (key: TextKey, count: number, click: () => void): Item[] =>
    count === 0 ? [] : [{ label: label(key, count), click }]
  const threads: Item[] = [
    ...unreadThreads.map((thread) => ({
      label: asLabel(`${thread.name} (${thread.unread})`),
      // The whole record goes back to the main window, not just the name and the count that the
      // label shows.
      click: () => open('onOpenThread', thread),
    })),
    separator,
    { label: label('tray.mark-threads-as-read'), click: () => tell('onMarkThreadsAsRead') },
  ]
  // The order of the groups is their order in the menu. Missed calls, voicemails and invites take
  // one item each with a count, while chats and SMS sessions take one item per session.
  const groups: Item[][] = [
    counted('tray.missed-calls', numberOfMissedCalls, () => open('onOpenDialerTab', 'missed')),
    counted('tray.new-voicemails', numberOfVoicemails, () => open('onOpenVoicemailTab')),
    counted('tray.meeting-invites', numberOfMeetingInvites, () => open('onOpenMeetingList')),
    unreadChatSessions.map((chat) => ({
      label: label('tray.chat-notifications', chat.unread, chat.name),
      click: () => open('onOpenSession', chat),
    })),
    unreadSmsSessions.map((sms) => ({
      label: label('tray.sms-notifications', sms.unread, sms.name || sms.remote_number),
      // The name of an SMS session can be false; the label then shows the remote number.
      click: () => open('onOpenSession', sms),
    })),
    unreadThreads.length > 0 ? [{ label: label('tray.threads'), submenu: threads }] : [],
  ]
  // Each group brings its own separator and empty groups bring none, so two separators never meet.
  const submenu = groups.flatMap((group) => (group.length > 0 ? [...group, separator] : []))
  // Sums the messages, not the items: 1 missed call, a chat with 2, an SMS session with 1 and a
  // thread with 3 make 7, though they fill only four groups.
  const total = [...unreadChatSessions, ...unreadSmsSessions, ...unreadThreads].reduce(
    (sum, { unread }) => sum + unread,
    numberOfMissedCalls + numberOfVoicemails + numberOfMeetingInvites,
  )
  // Whether the item opens depends on the groups, not on the total: a listed session with 0 unread
  // still gets a submenu under the label for no notifications.
  return {
    label: total === 0 ? label('tray.no-notifications') : label('tray.notification', total),
    ...(submenu.length > 0 ? { submenu } : { enabled: false }),
  }
}

/**
 * The ticks come from the info alone. The click handlers change nothing here; they pass the wish
 * on and wait for the next update.
 */
function presenceItems(info: TrayInfo, { open, tell, askForDuration }: TrayActions): Item[] {
  const { currentPresenceStatus, currentUser, isDndEnabled } = info
  const statuses = [...plainStatuses, PresenceStatus.CUSTOM].map((status): Item => ({
    type: 'radio',
    label: asLabel(getPresenceStatusName(status)) + (status === PresenceStatus.CUSTOM ? '...' : ''),
    icon: presencePicture(status),
    checked: status === currentPresenceStatus,
    // Being available needs no duration, so it goes straight to the main window. The other
    // statuses, the custom one included, ask for it first.
    click: () => (status === PresenceStatus.IDLE ? tell('onOpenStatusForm', status) : askForDuration(status)),
  }))
  // The phone's switch needs the user's record both for its tick and as the payload of its click,
  // so it is left out without one.
  if (!isDndEnabled || !currentUser) return statuses
  return [
    ...statuses,
    separator,
    {
      type: 'checkbox',
      label: label('tray.phone-dnd'),
      icon: phoneDndPicture(),
      checked: currentUser.dnd === PhoneDNDStatus.ON,
      // Hands over the user as last reported, with the old dnd value; the main window does the
      // switching.
      click: () => open('onToggleDND', currentUser),
    },
  ]
}
