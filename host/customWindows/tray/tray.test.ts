// The tray's picture and menu for what the main window tells.
import type { MenuItemConstructorOptions } from 'electron'
import { join, parse } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { BrowserWindow, tray } from '#host/customWindows/testing/electron.ts'
import { TrayManager } from '#host/customWindows/tray/tray.ts'
import type { TrayMenuInfo } from '#host/types/tray.ts'
import { initializei18n } from '#host/services/i18n.ts'

// Vitest hoists this call above the imports, so tray.ts and the modules it loads get the test's
// electron instead of the real one.
vi.mock('electron', () => import('#host/customWindows/testing/electron.ts'))
// The tests compare English labels, so the texts must be loaded before a menu is built.
initializei18n('en', join(import.meta.dirname, '../../../translations'))

const chat = { type: 'chat', name: "O'Hara & Sons", unread: 2, extension: '7' }
/**
 * The unread add up to 2 + 1 + 3 + 1 missed call = 7. Fields left out, such as the voicemails,
 * keep the zeros of signedOutInfo, and the SMS without a name is to show its number.
 */
const signedIn = {
  userLoggedOut: false,
  unreadChatSessions: [chat],
  unreadSmsSessions: [{ type: 'sms', name: false, remote_number: '5550100', unread: 1 }],
  unreadThreads: [{ name: 'Plans', unread: 3 }],
  numberOfMissedCalls: 1,
  currentPresenceStatus: 2,
  currentUser: { dnd: 1 },
  isDndEnabled: true,
} as TrayMenuInfo

let manager: TrayManager
let main: BrowserWindow

// The fake clock has to be in place before flash() starts its interval. A new manager starts
// signed out, so no presence or timer carries over from the test before.
beforeEach(() => {
  vi.useFakeTimers()
  manager = new TrayManager()
  main = new BrowserWindow({ show: false })
  manager.setWindow(main as never)
  manager.updateTrayMenu(signedIn)
})
afterEach(() => vi.useRealTimers())

/**
 * An item comes just before the items of its submenu, so the flat list has the order in which the
 * menu reads.
 */
const all = (items = tray.items): MenuItemConstructorOptions[] =>
  items.flatMap((item) => [item, ...all((item.submenu ?? []) as MenuItemConstructorOptions[])])
const labels = (items = all()) => items.flatMap(({ label }) => label ?? [])
const ticked = () => labels(all().filter(({ checked }) => checked))
const picture = () => parse(tray.picture).name

function click(wanted: string): void {
  const item = all().find(({ label }) => label === wanted)!
  // A real menu ticks an item before it tells of the click, too.
  if (item.type === 'radio') item.checked = true
  ;(item.click as () => void)()
}

test('everything unread is counted and named, and a click hands its record back', () => {
  // The slice skips the call, chat and SMS entries. Separators have no label and so take no place
  // in the count.
  expect(labels().slice(3, 10)).toEqual([
    '7 notifications',
    '1 missed call',
    "O'Hara && Sons (2)",
    '5550100 (1)',
    'Threads',
    'Plans (3)',
    'Mark threads as read',
  ])
  // This command goes through tell, which leaves the hidden window hidden; opening a session goes
  // through open, which shows it first.
  click('Mark threads as read')
  expect(main.isVisible()).toBe(false)
  click("O'Hara && Sons (2)")
  expect(main.isVisible()).toBe(true)
  expect(main.webContents.send.mock.calls).toEqual([['onMarkThreadsAsRead'], ['onOpenSession', chat]])
})

test('only the main window moves the ticks', () => {
  // The click ticks "Available" itself, but the manager then rebuilds the menu from its unchanged
  // info, so the old ticks are back.
  click('Available')
  expect(main.webContents.send).toHaveBeenCalledWith('onOpenStatusForm', 0)
  expect(ticked()).toEqual(['Do not disturb', 'Phone: do not disturb'])
  // Status 6 has no tray picture of its own and falls back to "online". Without isDndEnabled the
  // phone's checkbox is gone, and its tick with it.
  manager.updateTrayMenu({ currentPresenceStatus: 6, isDndEnabled: false })
  expect([ticked(), picture()]).toEqual([['Custom status...'], 'online'])
})

test('one timer flashes, with the status of the moment; signing out ends it and leaves nothing', () => {
  const afterASecond = () => (vi.advanceTimersByTime(1000), picture())
  manager.flash()
  // The second call must not start another timer: stopFlashing clears just the one it holds, and a
  // stray one would light the picture again after signing out.
  manager.flash()
  expect([picture(), afterASecond()]).toEqual(['dnd', 'notification'])
  // An update during flashing leaves the lit picture until the next tick, which then reads the new
  // status, 3, as "away".
  manager.updateTrayMenu({ currentPresenceStatus: 3 })
  expect([picture(), afterASecond(), afterASecond()]).toEqual(['notification', 'away', 'notification'])

  manager.updateTrayMenu({ userLoggedOut: true })
  expect([picture(), afterASecond(), afterASecond()]).toEqual(['offline', 'offline', 'offline'])
  expect(labels()).toEqual(['No notifications', 'Quit'])
})
