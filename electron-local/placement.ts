// Size, place and state of one window. They are Chromium's, so they are told to it in order, asked for and remembered.
import type { BrowserWindowConstructorOptions, Rectangle, Size } from 'electron'
import type { EventEmitter } from 'node:events'
import { setTimeout as wait } from 'node:timers/promises'
import { browser, isHeadless, type Page } from '#electron-local/chromium/process.ts'
import type { WindowBounds, WindowState } from '#electron-local/chromium/protocol.ts'

/** The events that tell of entering and of leaving a state. */
const stateEvents: Record<WindowState, { entered?: string; left?: string }> = {
  normal: {},
  minimized: { entered: 'minimize', left: 'restore' },
  maximized: { entered: 'maximize', left: 'unmaximize' },
  fullscreen: { entered: 'enter-full-screen', left: 'leave-full-screen' },
}

/** The window manager carries a change out with a delay; until then Chromium tells what was before. */
const SETTLING_MS = 400

export class Placement {
  state: WindowState = 'normal'
  /** Chromium can't hide a window, only minimise it, so this tells the two apart. */
  isHidden = false
  bounds: Rectangle
  readonly #window: EventEmitter
  readonly #page: Promise<Page>
  readonly #least: Size
  readonly #isFrameless: boolean
  readonly #staysHidden: boolean
  /** Without a display windows have tabs and can't be small, and nobody moves them: only the page gets the size. */
  readonly #isImagined: boolean
  /** Height of the title bar that a window gets although it wants none. It stands above the bounds. */
  #bar = 0
  /** Where the window manager really put a frameless window. If that changes, the user has moved it. */
  #seen: WindowBounds | undefined
  #work: Promise<unknown> = Promise.resolve()
  #quietFrom = 0

  constructor(window: EventEmitter, page: Promise<Page>, options: BrowserWindowConstructorOptions) {
    const { width = 800, height = 600, minWidth = 0, minHeight = 0, x, y } = options
    this.#window = window
    this.#page = page
    this.#least = { width: minWidth, height: minHeight }
    this.#isFrameless = options.frame === false
    this.#staysHidden = options.skipTaskbar === true
    this.#isImagined = this.#isFrameless && isHeadless
    this.bounds = { width, height, x: x ?? 0, y: y ?? 0 }
    // Chromium opens a window in the state in which the last one was left; only a normal one can be placed.
    this.#tell({ windowState: 'normal' })
    this.#tell({ width, height, left: x, top: y })
  }

  setState(state: WindowState): void {
    this.isHidden = false
    this.#enter(state)
    this.#tell({ windowState: state })
  }

  hide(): void {
    this.setState('minimized')
    this.isHidden = true
  }

  /** A minimised window takes its bounds only once it is restored. */
  restore(): void {
    const wasMinimized = this.state === 'minimized'
    this.setState('normal')
    if (wasMinimized && this.#isFrameless) this.#tellBounds()
  }

  setBounds(bounds: Partial<Rectangle>): void {
    const wanted = { ...this.bounds, ...bounds }
    if (this.state === 'normal') this.#tellBounds(wanted)
    this.#take(wanted)
  }

  setBar(height: number): void {
    if (!this.#isFrameless || this.#isImagined || this.#bar > 0 || height <= 0) return
    this.#bar = height
    if (this.state === 'normal') this.#tellBounds()
  }

  /** Learns what the user did to the window. */
  async refresh(): Promise<void> {
    const asked = performance.now()
    const real = this.#isImagined ? undefined : await this.#read().catch(() => undefined)
    if (!real || asked < this.#quietFrom) return
    const { windowState = 'normal', left: x = 0, top: y = 0, width = 0, height = 0 } = real.bounds
    if (this.isHidden && windowState !== 'minimized') {
      // The user has brought a hidden window back from the taskbar. One that wanted no place there has nothing to show.
      if (this.#staysHidden) this.#tell({ windowState: 'minimized' })
      else this.isHidden = false
    }
    if (this.isHidden) return
    this.#enter(windowState)
    if (windowState !== 'normal') return
    if (this.#isFrameless) {
      const { left = x, top = y } = this.#seen ?? {}
      this.#seen = real.bounds
      if (x !== left || y !== top) this.#take({ ...this.bounds, x, y: y + this.#bar })
    } else if (width < this.#least.width || height < this.#least.height) {
      // Chromium's windows have no least size, so one that was made too small grows back.
      this.#tell({ width: Math.max(width, this.#least.width), height: Math.max(height, this.#least.height) })
    } else this.#take({ x, y, width, height })
  }

  #take(bounds: Rectangle): void {
    const before = this.bounds
    this.bounds = bounds
    if (bounds.x !== before.x || bounds.y !== before.y) this.#window.emit('move')
    if (bounds.width !== before.width || bounds.height !== before.height) this.#window.emit('resize')
  }

  #enter(state: WindowState): void {
    if (state === this.state) return
    const left = stateEvents[this.state].left
    this.state = state
    for (const event of [left, stateEvents[state].entered]) if (event) this.#window.emit(event)
  }

  #tellBounds({ x, y, width, height } = this.bounds): void {
    this.#tell({ left: x, top: y - this.#bar, width, height: height + this.#bar })
  }

  #tell(bounds: WindowBounds): void {
    this.#seen = undefined
    this.#quietFrom = Infinity
    const work = this.#work
      .then(() => (this.#isImagined ? this.#imagine(bounds) : this.#change(bounds)))
      // The window may be closed at any time.
      .catch(() => undefined)
      .then(() => {
        if (this.#work === work) this.#quietFrom = performance.now() + SETTLING_MS
      })
    this.#work = work
  }

  async #change(bounds: WindowBounds): Promise<void> {
    const { windowId } = await this.#read()
    await browser().session.send('Browser.setWindowBounds', { windowId, bounds })
    if (bounds.windowState !== 'normal') return
    // Until the window has its normal state, Chromium refuses to place it.
    for (let waited = 0; waited < SETTLING_MS; waited += 10) {
      if ((await this.#read()).bounds.windowState === 'normal') return
      await wait(10)
    }
  }

  async #imagine({ width, height }: WindowBounds): Promise<void> {
    if (width === undefined || height === undefined) return
    const { session } = await this.#page
    const metrics = { width, height, deviceScaleFactor: 0, mobile: false }
    await session.send('Emulation.setDeviceMetricsOverride', metrics)
  }

  async #read(): Promise<{ windowId: number; bounds: WindowBounds }> {
    const { targetId } = await this.#page
    return browser().session.send('Browser.getWindowForTarget', { targetId })
  }
}
