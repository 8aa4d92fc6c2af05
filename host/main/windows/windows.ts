// Who is who among the windows, and the pushes that go to them.
import type { BrowserWindow, WebContents } from 'electron'
import type { CustomWindowPushes } from '#host/types/customWindowApi.ts'
import type { HostAnswers, HostPushes } from '#host/types/desktopApi.ts'
import { state } from '#host/main/state.ts'

export type WindowRole =
  | 'main'
  | 'notification'
  | 'callStack'
  | 'logViewer'
  | 'feedback'
  | 'dashboard'
  | 'meetingInvite'
  | 'presence'
  | 'about'
  | 'eula'

/** The windows whose pages get `desktopAPI`. */
export const fullBridge: WindowRole[] = [
  'main',
  'notification',
  'callStack',
  'logViewer',
  'feedback',
  'dashboard',
]

type Pushes = HostPushes & CustomWindowPushes

const roles = new WeakMap<WebContents, WindowRole>()
const newest = new Map<WindowRole, BrowserWindow>()

/** Only windows with a role are heard. */
export function setRole(window: BrowserWindow, role: WindowRole): void {
  roles.set(window.webContents, role)
  newest.set(role, window)
}

export const roleOf = (contents: WebContents): WindowRole | undefined => roles.get(contents)

/** The window of a role that only one has at a time. */
export function windowOf(role: WindowRole): BrowserWindow | undefined {
  const window = newest.get(role)
  return window?.isDestroyed() ? undefined : window
}

/** To a window that is closed or not loaded yet, the push is lost. */
export function push<Name extends keyof Pushes>(
  window: BrowserWindow | undefined,
  name: Name,
  ...payload: Pushes[Name]
): void {
  if (window && !window.isDestroyed()) window.webContents.send(name, ...payload)
}

export function pushToMain<Name extends keyof HostPushes>(name: Name, ...payload: Pushes[Name]): void {
  push(state.mainWindow, name, ...payload)
}

/** Answers whoever in the main window waits for this id. */
export function answerInMain<Name extends keyof HostAnswers>(
  name: Name,
  id: string,
  ...payload: HostAnswers[Name]
): void {
  state.mainWindow?.webContents.send(`${name}-${id}`, ...payload)
}
