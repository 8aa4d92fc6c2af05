// Notifications as small windows of our own, stacked upward from the bottom right of the primary display. The page asks
// for them on Windows; elsewhere it uses the system's.
import { screen, type BrowserWindow, type WebContents } from 'electron'
import { randomUUID } from 'node:crypto'
import * as z from 'zod'
import { animateWindowPosition } from '#host/customWindows/slide.ts'
import { focusWindow } from '#host/main/windows/focusWindow.ts'
import { createPageWindow, loadPage } from '#host/main/windows/pageWindow.ts'
import { handle } from '#host/main/requests.ts'
import { appIconDataUrl } from '#host/main/resources.ts'
import { state } from '#host/main/state.ts'
import { answerInMain, push, pushToMain } from '#host/main/windows/windows.ts'
import type { NotificationConfig, NotificationOptions } from '#host/types/notifications.ts'

const NotificationPreferences = {
  DEFAULT_WIDTH: 320,
  /** The height of a toast with an icon. */
  DEFAULT_HEIGHT: 130,
  HEIGHT_WITH_BODY: 110,
  HEIGHT_OF_TITLE: 95,
} as const

const GAP = 2
const SLIDE_MS = 300

interface Toast {
  window: BrowserWindow
  height: number
}

function heightOf({ icon, body }: NotificationOptions): number {
  if (icon) return NotificationPreferences.DEFAULT_HEIGHT
  return body ? NotificationPreferences.HEIGHT_WITH_BODY : NotificationPreferences.HEIGHT_OF_TITLE
}

class NotificationWindowManager {
  /** The toasts that show, the oldest first. */
  readonly #toasts = new Map<string, Toast>()

  /** Shows a toast, in place of one with the same id. */
  showNotification(title: string, options: NotificationOptions, config: NotificationConfig): void {
    const { body = '', icon, timeout } = options
    const id = options.id || randomUUID()
    this.closeNotification(id)
    const { workArea } = screen.getPrimaryDisplay()
    const [width, height] = [NotificationPreferences.DEFAULT_WIDTH, heightOf(options)]
    const window = createPageWindow('notification', {
      x: workArea.x + workArea.width - width,
      y: this.#calculateNotificationY(height),
      width,
      height,
      frame: false,
      transparent: true,
      alwaysOnTop: true,
      resizable: false,
      skipTaskbar: true,
      focusable: false,
      show: false,
      webPreferences: { devTools: false },
    })
    this.#toasts.set(id, { window, height })
    const drop = () => {
      if (this.#toasts.get(id)?.window === window) this.closeNotification(id)
    }
    if (timeout) setTimeout(drop, timeout)
    window.once('closed', drop)
    loadPage(window, '/notification.html', () => {
      push(window, 'onNotificationData', { id, title, body, icon }, config)
      // Any other way of showing it takes the keyboard from what the user writes.
      window.showInactive()
    })
  }

  closeNotification(id: string): void {
    const toast = this.#toasts.get(id)
    if (!toast) return
    this.#toasts.delete(id)
    if (!toast.window.isDestroyed()) toast.window.close()
    this.#updateNotificationPositions()
  }

  /**
   * Whether the page is that of the toast with this id. A toast that was replaced may still have a click on its way.
   */
  isShownBy(id: string, page: WebContents): boolean {
    return this.#toasts.get(id)?.window.webContents === page
  }

  closeAll(): void {
    for (const id of [...this.#toasts.keys()]) this.closeNotification(id)
  }

  #calculateNotificationY(height: number): number {
    const taken = this.#toasts.values().reduce((sum, toast) => sum + toast.height, 0)
    return Math.round(floor() - taken - height - GAP)
  }

  #updateNotificationPositions(): void {
    let top = floor()
    for (const { window, height } of this.#toasts.values())
      if (!window.isDestroyed()) animateWindowPosition(window, (top -= height), SLIDE_MS)
  }
}

function floor(): number {
  const { y, height } = screen.getPrimaryDisplay().workArea
  return y + height
}

export const toasts = new NotificationWindowManager()

export function setupToasts(): void {
  const text = z.string().optional()
  const options = z.object({ id: text, body: text, icon: text, timeout: z.number().optional() })
  const config = z.object({ settingsTitle: z.string(), appName: z.string() })
  handle(
    'showNotification',
    { from: ['main'], args: [z.string(), options, config] },
    ([title, given, texts]) =>
      toasts.showNotification(title, given, { ...texts, brandLogo: appIconDataUrl() }),
  )
  handle('closeNotification', { from: ['main'], args: [z.string()] }, ([id]) => toasts.closeNotification(id))

  handle('sendCloseNotification', { from: ['notification'], args: [z.string()] }, ([id], sender) => {
    if (toasts.isShownBy(id, sender)) toasts.closeNotification(id)
  })
  handle('sendNotificationClicked', { from: ['notification'], args: [z.string()] }, ([id], sender) => {
    if (!toasts.isShownBy(id, sender)) return
    answerInMain('onNotificationClicked', id, id)
    focusWindow(state.mainWindow)
    toasts.closeNotification(id)
  })
  handle('sendOpenAlertsPreferences', { from: ['notification'], args: [] }, () => {
    pushToMain('onOpenAlertsPreferences')
    focusWindow(state.mainWindow)
  })
}
