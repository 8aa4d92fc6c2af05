// The one browser process that shows all windows of the program, and that ends with it.
import { spawn } from 'node:child_process'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { Connection, type Session } from '#electron-local/chromium/connection.ts'
import { silencePrompts } from '#electron-local/chromium/preferences.ts'
import { ADDRESS_BAR_PAGES, findBrowser } from '#electron-local/browser.ts'
import { CHOOSE_MARKED } from '#electron-local/capture.ts'

/** A window's page; it begins empty. */
export interface Page {
  targetId: string
  session: Session
}

export interface BrowserOptions {
  /** The folder for the program's files, in which Chromium's own lie, too. */
  userData: string
  emptyPage: string
  switches: string[]
}

export const isHeadless = process.env.VARNOK_HEADLESS === '1'

/** A thread in every process, which wakes every few seconds to see whether the others hang. Electron has none of them. */
const HANG_REPORTS = ['EnableHangWatcher', 'EnableHangWatcherOnGpuProcess']

/**
 * With this feature Chromium 156 compiles every script anew: it passes over the code that earlier starts left in the
 * cache.
 */
const LOADING_PAST_CODE_CACHE = 'BackgroundResourceFetch'

/** A process that waits for a page on another site, which no window opens. Electron has none either. */
const SPARE_PAGE = 'SpareRendererForSitePerProcess'

const alwaysOn = [
  // Hides the bar that warns of some of the switches below.
  '--test-type',
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-extensions',
  '--disable-sync',
  `--disable-features=${['Translate', LOADING_PAST_CODE_CACHE, SPARE_PAGE, ...HANG_REPORTS, ...ADDRESS_BAR_PAGES].join()}`,
  // With this cache Chromium would keep the empty page with which a window begins, in a process of its own.
  '--disable-back-forward-cache',
  '--password-store=basic',
  CHOOSE_MARKED,
  // As in Electron a page may close its window, which is how sign-in pages end.
  '--blink-settings=allowScriptsToCloseWindows=true',
  '--autoplay-policy=no-user-gesture-required',
  // Chromium's sandbox refuses to work for root.
  ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
]

export class Browser {
  readonly session: Session
  /** Resolves when the process is gone, with what it said about a failure. */
  readonly ended: Promise<string>
  readonly #emptyPage: string
  readonly #openWindow: () => void
  readonly #kill: () => void
  /** The calls that wait for a window, by its partition. */
  readonly #awaited = new Map<string | undefined, ((page: Page) => void)[]>()
  /** A window opens as soon as there is a browser, and the first `openPage` takes it. */
  readonly firstPage: Promise<Page>
  #firstTaken = false

  constructor({ userData, emptyPage, switches }: BrowserOptions) {
    const program = findBrowser()
    if (!program) throw new Error('Please install Chromium, Chrome or Edge, or name one in VARNOK_BROWSER.')
    this.#emptyPage = emptyPage
    silencePrompts(userData)
    // Whoever waits for a debugging port must not find the one of an earlier run.
    rmSync(join(userData, 'DevToolsActivePort'), { force: true })

    const settings = [...alwaysOn, `--user-data-dir=${userData}`]
    const child = spawn(
      program,
      [
        ...settings,
        // A window opens before it has its size, and would stand there large and blank until then.
        ...(isHeadless ? ['--headless', '--screen-info={1920x1080}'] : ['--window-size=1,1']),
        // Only a browser that has begun without a window, and is led through the pipe, lives on after its last one.
        ...['--remote-debugging-pipe', '--no-startup-window', ...switches],
      ],
      { stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'] },
    )
    let complaint = ''
    child.stderr?.on('data', (text: Buffer) => (complaint = (complaint + text.toString()).slice(-2000)))
    this.#kill = () => child.kill('SIGKILL')
    this.ended = new Promise((resolve) => {
      child.once('error', ({ message }) => resolve(message))
      child.once('exit', (code) => resolve(code === 0 ? '' : complaint))
    })
    const connection = new Connection(child.stdio[4] as Readable, child.stdio[3] as Writable)
    this.session = connection.browser
    // Normally the browser has ended when its pipe closes; it may also have given up the pipe and live on.
    this.session.once('closed', () => this.#killSoon())
    // `--app` gives a window without tabs. A browser that is started beside the running one only hands that wish over
    // to it.
    this.#openWindow = isHeadless
      ? () => this.session.tell('Target.createTarget', { url: emptyPage, newWindow: true })
      : () => spawn(program, [...settings, `--app=${emptyPage}`], { stdio: 'ignore' }).unref()

    this.session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const { type, url, targetId, browserContextId } = targetInfo
      const session = connection.session(sessionId)
      const ownWindow = type === 'page' && url === emptyPage
      // A page or a keyboard shortcut has opened this window by itself. It is closed, and the program decides what
      // becomes of it.
      if (type === 'page' && !ownWindow && !url.startsWith('devtools:'))
        this.session.tell('Target.closeTarget', { targetId })
      // New targets stand still until they are told to run. Those that close are told, too, or the page that opened
      // them waits.
      session.tell('Runtime.runIfWaitingForDebugger')
      const waiting = this.#awaited.get(browserContextId) ?? this.#awaited.get(undefined)
      if (ownWindow) waiting?.shift()?.({ session, targetId })
    })
    this.firstPage = this.#nextPage()
    const attaching = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true } as const
    // Another start of the browser before this is answered would become a browser of its own.
    this.session.send('Target.setAutoAttach', attaching).then(this.#openWindow, () => undefined)
  }

  /** Opens a window with an empty page. In a partition it has tabs: only the usual profile can be started as an app. */
  openPage(browserContextId?: string): Promise<Page> {
    if (browserContextId !== undefined) {
      this.session.tell('Target.createTarget', { url: this.#emptyPage, newWindow: true, browserContextId })
      return this.#nextPage(browserContextId)
    }
    if (!this.#firstTaken) {
      this.#firstTaken = true
      return this.firstPage
    }
    const page = this.#nextPage()
    this.#openWindow()
    return page
  }

  close(): void {
    this.session.tell('Browser.close')
    this.#killSoon()
  }

  /** Ends the browser by force, after it had the time to write down what it has to. */
  #killSoon(): void {
    setTimeout(this.#kill, 3000).unref()
  }

  #nextPage(partition?: string): Promise<Page> {
    const waiting = this.#awaited.get(partition) ?? []
    this.#awaited.set(partition, waiting)
    return new Promise((resolve) => waiting.push(resolve))
  }
}

let running: Browser | undefined

export function startBrowser(options: BrowserOptions): Browser {
  return (running = new Browser(options))
}

export function browser(): Browser {
  if (!running) throw new Error('Windows can be created once the app is ready.')
  return running
}
