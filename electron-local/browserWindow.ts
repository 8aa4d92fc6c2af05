// `BrowserWindow`: a window of its own for one page. Size, place and state are Chromium's, so they are asked for and
// remembered; what Chromium's windows can't do (icon, no frame) is left out.
import type {
  BrowserWindow as ElectronWindow,
  BrowserWindowConstructorOptions,
  Rectangle,
  Size,
} from 'electron'
import { EventEmitter } from 'node:events'
import { browser } from '#electron-local/chromium/process.ts'
import type { WindowBounds, WindowState } from '#electron-local/chromium/protocol.ts'
import { screen } from '#electron-local/desktop.ts'
import { ask } from '#electron-local/events.ts'
import { WebContents } from '#electron-local/webContents.ts'

type Members =
  | 'center'
  | 'close'
  | 'flashFrame'
  | 'focus'
  | 'getNormalBounds'
  | 'hide'
  | 'isDestroyed'
  | 'isFullScreen'
  | 'isMaximized'
  | 'isMinimized'
  | 'isVisible'
  | 'loadURL'
  | 'maximize'
  | 'moveTop'
  | 'restore'
  | 'setAlwaysOnTop'
  | 'setFullScreen'
  | 'show'
  | 'unmaximize'

const windows = new Set<BrowserWindow>()
export const windowEvents = new EventEmitter<{ allClosed: [] }>()

/** What entering and leaving a state is called. */
const stateEvents: Record<WindowState, { entered?: string; left?: string }> = {
  normal: {},
  minimized: { entered: 'minimize', left: 'restore' },
  maximized: { entered: 'maximize', left: 'unmaximize' },
  fullscreen: { entered: 'enter-full-screen', left: 'leave-full-screen' },
}

export class BrowserWindow extends EventEmitter implements Pick<ElectronWindow, Members> {
  static getAllWindows(): BrowserWindow[] {
    return [...windows]
  }

  readonly webContents: WebContents
  #destroyed = false
  #state: WindowState = 'normal'
  #hidden = false
  #normalBounds: Rectangle
  readonly #least: Size

  constructor({
    width = 800,
    height = 600,
    minWidth = 0,
    minHeight = 0,
    x,
    y,
    webPreferences = {},
  }: BrowserWindowConstructorOptions = {}) {
    super()
    windows.add(this)
    this.#least = { width: minWidth, height: minHeight }
    this.#normalBounds = { width, height, x: x ?? 0, y: y ?? 0 }
    this.webContents = new WebContents(webPreferences)
    this.webContents.once('did-finish-load', () => this.emit('ready-to-show'))
    this.webContents.on('window', () => void this.#refresh())
    // Chromium opens the window as the last one was left; only a normal one can be placed.
    this.#change({ windowState: 'normal' })
    this.#change({ width, height, left: x, top: y })
    // Nothing tells that the user moved a window.
    const watch = setInterval(() => void this.#refresh(), 1000)
    const gone = () => {
      clearInterval(watch)
      this.#destroyed = true
      windows.delete(this)
      this.emit('closed')
      if (windows.size === 0) windowEvents.emit('allClosed')
    }
    // The user may have closed it before it was ready; then asking for its page fails.
    this.webContents.page.then(({ session }) => session.once('closed', gone), gone)
  }

  loadURL(url: string): Promise<void> {
    return this.webContents.loadURL(url)
  }

  close(): void {
    this.tryClose()
  }

  /** Gives false when the program keeps the window open. It can't when the user closes it: Chromium doesn't ask. */
  tryClose(): boolean {
    if (!ask(this, 'close')) return false
    this.#tell('Target.closeTarget')
    return true
  }

  isDestroyed(): boolean {
    return this.#destroyed
  }

  isVisible(): boolean {
    return !this.#destroyed && !this.#hidden
  }

  isMinimized(): boolean {
    return this.#state === 'minimized' && !this.#hidden
  }

  isMaximized(): boolean {
    return this.#state === 'maximized'
  }

  isFullScreen(): boolean {
    return this.#state === 'fullscreen'
  }

  getNormalBounds(): Rectangle {
    return { ...this.#normalBounds }
  }

  maximize(): void {
    this.#change({ windowState: 'maximized' })
  }

  unmaximize(): void {
    this.restore()
  }

  restore(): void {
    this.#change({ windowState: 'normal' })
  }

  /** Chromium can only minimise a window. */
  hide(): void {
    this.#change({ windowState: 'minimized' })
    this.#hidden = true
  }

  show(): void {
    if (this.#hidden) this.restore()
    this.focus()
  }

  setFullScreen(on: boolean): void {
    this.#change({ windowState: on ? 'fullscreen' : 'normal' })
  }

  center(): void {
    const [display] = screen.getAllDisplays()
    if (!display) return
    const { workArea: area } = display
    const { width, height } = this.#normalBounds
    const [left, top] = [area.x + (area.width - width) / 2, area.y + (area.height - height) / 2]
    this.#change({ left: Math.round(left), top: Math.round(top) })
  }

  /** Chromium has no way to ask for attention. */
  flashFrame(): void {}

  moveTop(): void {
    this.focus()
  }

  /** Chromium's windows can't; the host wants it for a moment, to lift a window, which `focus` does as well. */
  setAlwaysOnTop(): void {}

  focus(): void {
    this.#tell('Target.activateTarget')
  }

  #tell(command: 'Target.activateTarget' | 'Target.closeTarget'): void {
    const { session } = browser()
    this.webContents.page.then(({ targetId }) => session.tell(command, { targetId })).catch(() => undefined)
  }

  /** Changes are made in the order of the calls, from when the window is there. */
  #change(bounds: WindowBounds): void {
    if (bounds.windowState) this.#enter(bounds.windowState)
    const { session } = browser()
    this.webContents.page
      .then(async ({ targetId }) => {
        const { windowId } = await session.send('Browser.getWindowForTarget', { targetId })
        await session.send('Browser.setWindowBounds', { windowId, bounds })
      })
      .catch(() => undefined)
  }

  async #refresh(): Promise<void> {
    const window = await this.webContents.page
      .then(({ targetId }) => browser().session.send('Browser.getWindowForTarget', { targetId }))
      .catch(() => undefined)
    if (!window) return
    const { windowState = 'normal', left: x = 0, top: y = 0, width = 0, height = 0 } = window.bounds
    this.#enter(windowState)
    if (windowState !== 'normal') return
    // Chromium's windows have no least size, so one that was made too small grows back.
    if (width < this.#least.width || height < this.#least.height) {
      this.#change({
        width: Math.max(width, this.#least.width),
        height: Math.max(height, this.#least.height),
      })
      return
    }
    const before = this.#normalBounds
    this.#normalBounds = { x, y, width, height }
    if (x !== before.x || y !== before.y) this.emit('move')
    if (width !== before.width || height !== before.height) this.emit('resize')
  }

  #enter(state: WindowState): void {
    if (state === this.#state) return
    this.#hidden = false
    const left = stateEvents[this.#state].left
    this.#state = state
    for (const event of [left, stateEvents[state].entered]) if (event) this.emit(event)
  }
}
