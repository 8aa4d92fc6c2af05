// `BrowserWindow`: a window of its own for one page. What Chromium's windows can't be (without a frame, transparent,
// above all others) is kept as data, which control.ts tells a test.
import type {
  BrowserWindow as ElectronWindow,
  BrowserWindowConstructorOptions,
  NativeImage,
  Rectangle,
} from 'electron'
import { EventEmitter } from 'node:events'
import { browser, isHeadless } from '#electron-local/chromium/process.ts'
import { screen } from '#electron-local/desktop.ts'
import { ask } from '#electron-local/events.ts'
import { Placement } from '#electron-local/placement.ts'
import { WebContents } from '#electron-local/webContents.ts'

type Members =
  | 'center'
  | 'close'
  | 'destroy'
  | 'flashFrame'
  | 'focus'
  | 'getBounds'
  | 'getNormalBounds'
  | 'hide'
  | 'isAlwaysOnTop'
  | 'isDestroyed'
  | 'isFocused'
  | 'isFullScreen'
  | 'isMaximized'
  | 'isMinimized'
  | 'isVisible'
  | 'loadURL'
  | 'maximize'
  | 'moveTop'
  | 'restore'
  | 'setAlwaysOnTop'
  | 'setBounds'
  | 'setFullScreen'
  | 'setOverlayIcon'
  | 'setPosition'
  | 'setSize'
  | 'show'
  | 'showInactive'
  | 'unmaximize'

/** Within this time, a window's focus comes from its opening. Later it is the user's doing. */
const APPEARING_MS = 1500

const windows = new Set<BrowserWindow>()
export const windowEvents = new EventEmitter<{ allClosed: []; contentsCreated: [WebContents] }>()

const LOOK_MS = 1000
const REST_MS = 60_000
/**
 * So many looks follow each report of a window's page. After them, a window that is alone is hardly looked at any more.
 */
const CLOSE_LOOKS = 10

let looks = 0
let nextLook: NodeJS.Timeout | undefined

/**
 * Looks where the windows are, since nothing tells that the user moved one. Each look costs three processes their rest.
 */
function look(): void {
  for (const window of windows) window.refreshPlace()
  const isAlone = [...windows].filter((window) => window.isVisible()).length < 2
  nextLook = setTimeout(look, isAlone && ++looks >= CLOSE_LOOKS ? REST_MS : LOOK_MS)
}

function lookClosely(): void {
  looks = 0
  clearTimeout(nextLook)
  nextLook = windows.size > 0 ? setTimeout(look, LOOK_MS) : undefined
}

export class BrowserWindow extends EventEmitter implements Pick<ElectronWindow, Members> {
  static #focused: BrowserWindow | undefined

  static getAllWindows(): BrowserWindow[] {
    return [...windows]
  }

  readonly webContents: WebContents
  readonly options: BrowserWindowConstructorOptions
  /** The picture on the window's button in the taskbar. */
  overlay: NativeImage | null = null
  readonly #placement: Placement
  /** Resolves when Chromium is asked for the window; undefined from then on. */
  #unopened: PromiseWithResolvers<void> | undefined = Promise.withResolvers()
  #focusOwner: BrowserWindow | undefined
  #hasLoaded = false
  #destroyed = false
  #isShown: boolean
  #isAlwaysOnTop: boolean

  constructor(options: BrowserWindowConstructorOptions = {}) {
    super()
    windows.add(this)
    const { show = true, skipTaskbar = false, focusable = true, alwaysOnTop = false } = options
    this.options = options
    this.#isShown = show
    this.#isAlwaysOnTop = alwaysOnTop
    this.webContents = new WebContents(options.webPreferences ?? {}, this.#unopened?.promise)
    windowEvents.emit('contentsCreated', this.webContents)
    this.#placement = new Placement(this, this.webContents.page, options)
    if (options.x === undefined && !isHeadless) this.center()
    this.webContents.once('did-finish-load', () => {
      this.#hasLoaded = true
      this.emit('ready-to-show')
    })
    this.webContents.on('window', ({ hasFocus, barHeight }: { hasFocus: boolean; barHeight: number }) => {
      // Without a display every page believes that it has the focus.
      if (!isHeadless && hasFocus && this.#focusOwner) this.#focusOwner.focus()
      else if (!isHeadless) this.#noteFocus(hasFocus)
      this.#placement.setBar(barHeight)
      this.refreshPlace()
      lookClosely()
    })
    // The user may have closed it before it was ready; then asking for its page fails.
    const gone = () => this.#forget()
    this.webContents.page.then(({ session }) => session.once('closed', gone), gone)

    // Chromium shows every window at once. That does no harm where the page is on its way. A window that is to wait in
    // the background would stand there empty, so it opens only when it is shown.
    if (!show && skipTaskbar && !isHeadless) return
    this.#open()
    if (!focusable) this.#giveFocusBack()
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
    this.destroy()
    return true
  }

  destroy(): void {
    this.#destroyed = true
    if (this.#unopened) this.#unopened.reject(new Error('The window is closed'))
    else this.#tell('Target.closeTarget')
  }

  isDestroyed(): boolean {
    return this.#destroyed
  }

  isVisible(): boolean {
    return !this.#destroyed && this.#isShown && !this.#placement.isHidden
  }

  isFocused(): boolean {
    return BrowserWindow.#focused === this
  }

  isMinimized(): boolean {
    return this.#placement.state === 'minimized' && !this.#placement.isHidden
  }

  isMaximized(): boolean {
    return this.#placement.state === 'maximized'
  }

  isFullScreen(): boolean {
    return this.#placement.state === 'fullscreen'
  }

  getBounds(): Rectangle {
    return { ...this.#placement.bounds }
  }

  getNormalBounds(): Rectangle {
    return this.getBounds()
  }

  setBounds(bounds: Partial<Rectangle>): void {
    this.#placement.setBounds(bounds)
  }

  setPosition(x: number, y: number): void {
    this.setBounds({ x, y })
  }

  setSize(width: number, height: number): void {
    this.setBounds({ width, height })
  }

  center(): void {
    const { workArea: area } = screen.getPrimaryDisplay()
    const { width, height } = this.getBounds()
    const [x, y] = [area.x + (area.width - width) / 2, area.y + (area.height - height) / 2]
    this.setPosition(Math.round(Math.max(x, area.x)), Math.round(Math.max(y, area.y)))
  }

  maximize(): void {
    this.#placement.setState('maximized')
  }

  unmaximize(): void {
    this.restore()
  }

  restore(): void {
    this.#placement.restore()
  }

  setFullScreen(on: boolean): void {
    this.#placement.setState(on ? 'fullscreen' : 'normal')
  }

  hide(): void {
    if (!this.isVisible()) return
    this.#placement.hide()
    this.#noteFocus(false)
  }

  show(): void {
    this.#reveal()
    this.focus()
  }

  showInactive(): void {
    if (this.isVisible()) return
    this.#reveal()
    // Only the focus raises a window. One that has to be on top keeps it where the focused window would cover it: a
    // ringing call would go unseen.
    if (!this.#isAlwaysOnTop || !this.#liesWithin(BrowserWindow.#focused)) this.#giveFocusBack()
  }

  focus(): void {
    this.#tell('Target.activateTarget')
    this.#noteFocus(true)
  }

  moveTop(): void {
    this.focus()
  }

  /** Chromium has no way to ask for attention. */
  flashFrame(): void {}

  setAlwaysOnTop(flag: boolean): void {
    this.#isAlwaysOnTop = flag
  }

  isAlwaysOnTop(): boolean {
    return this.#isAlwaysOnTop
  }

  setOverlayIcon(overlay: NativeImage | null): void {
    this.overlay = overlay
  }

  refreshPlace(): void {
    if (!this.#unopened) void this.#placement.refresh()
  }

  #open(): void {
    this.#unopened?.resolve()
    this.#unopened = undefined
    lookClosely()
  }

  #reveal(): void {
    this.#isShown = true
    this.#open()
    if (this.#placement.isHidden) this.restore()
  }

  /**
   * Gives the focus back to the window that had it: Chromium gives it to each one that appears, and doesn't tell when.
   */
  #giveFocusBack(): void {
    const owner = (this.#focusOwner = BrowserWindow.#focused)
    const finish = () => {
      setTimeout(() => owner?.isFocused() && owner.focus(), APPEARING_MS / 4).unref()
      setTimeout(() => (this.#focusOwner = undefined), APPEARING_MS).unref()
    }
    if (this.#hasLoaded) finish()
    else this.once('ready-to-show', finish)
  }

  /** Whether the other window would cover the middle of this one. */
  #liesWithin(other: BrowserWindow | undefined): boolean {
    if (!other || isHeadless) return false
    if (other.isMaximized() || other.isFullScreen()) return true
    const [own, { x, y, width, height }] = [this.getBounds(), other.getBounds()]
    const [left, top] = [own.x + own.width / 2 - x, own.y + own.height / 2 - y]
    return left > 0 && left < width && top > 0 && top < height
  }

  #noteFocus(hasFocus: boolean): void {
    if (hasFocus === this.isFocused()) return
    const before = BrowserWindow.#focused
    BrowserWindow.#focused = hasFocus ? this : undefined
    before?.emit('blur')
    if (hasFocus) this.emit('focus')
  }

  #forget(): void {
    const byUser = !this.#destroyed
    this.#destroyed = true
    // As in Electron, the program hears that the window closes, though here it can't keep it open.
    if (byUser) ask(this, 'close')
    if (this.isFocused()) BrowserWindow.#focused = undefined
    windows.delete(this)
    if (windows.size === 0) clearTimeout(nextLook)
    this.emit('closed')
    if (windows.size === 0) windowEvents.emit('allClosed')
  }

  #tell(command: 'Target.activateTarget' | 'Target.closeTarget'): void {
    const { session } = browser()
    this.webContents.page.then(({ targetId }) => session.tell(command, { targetId })).catch(() => undefined)
  }
}
