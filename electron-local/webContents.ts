// `WebContents`: the page in a window. It loads addresses, and carries messages between the preload script and the host.
import type { HandlerDetails, WebContents as ElectronContents, WebPreferences } from 'electron'
import { EventEmitter, once } from 'node:events'
import { browser, type Page } from '#electron-local/chromium/process.ts'
import { updateTheme } from '#electron-local/desktop.ts'
import { ask } from '#electron-local/events.ts'
import { receive } from '#electron-local/ipc.ts'
import { emptyPage, leaveLetter, takeLetter } from '#electron-local/loopback.ts'
import { pack, unpack } from '#electron-local/messages.ts'
import { watchLoads } from '#electron-local/loads.ts'
import { installPreload, type FromPage, type ToPage } from '#electron-local/preload.ts'
import { fromLocal, isServedHere, toLocal } from '#electron-local/schemes.ts'
import { grantPermissions, partitionOf } from '#electron-local/session.ts'

type Members =
  | 'downloadURL'
  | 'executeJavaScript'
  | 'getURL'
  | 'id'
  | 'insertCSS'
  | 'isDestroyed'
  | 'loadURL'
  | 'reload'
  | 'send'

let lastId = 0

export class WebContents extends EventEmitter implements Pick<ElectronContents, Members> {
  readonly id = ++lastId
  /** Resolves with the window's page when the window is there. */
  readonly page: Promise<Page>
  /** The same page, as soon as it is there. */
  opened: Page | undefined
  readonly #preferences: WebPreferences
  readonly #origins = new Set<string>()
  #context: number | undefined
  #url = ''
  #loading = ''
  #destroyed = false
  #decideOnWindow: (details: HandlerDetails) => unknown = () => undefined

  /** The window opens once it is `wanted`. */
  constructor(preferences: WebPreferences, wanted: Promise<void> = Promise.resolve()) {
    super()
    this.#preferences = preferences
    this.page = wanted
      .then(() => partitionOf(preferences.partition))
      .then((partition) => browser().openPage(partition))
      .then((page) => this.#open(page))
  }

  get origin(): string {
    return fromLocal(new URL(this.#url).origin)
  }

  getURL(): string {
    return fromLocal(this.#url)
  }

  isDestroyed(): boolean {
    return this.#destroyed
  }

  /** Whatever the handler decides, no window opens: Chromium's own would have none of the program's features. */
  setWindowOpenHandler(handler: (details: HandlerDetails) => { action: 'deny' }): void {
    this.#decideOnWindow = handler
  }

  async loadURL(url: string): Promise<void> {
    const { session } = await this.page
    const address = toLocal(url)
    const { origin } = new URL(address)
    const { preload, additionalArguments = [] } = this.#preferences
    if (preload && !this.#origins.has(origin)) {
      this.#origins.add(origin)
      grantPermissions(origin)
      await installPreload(session, { path: preload, args: additionalArguments, origin })
    }
    const settled = Promise.race([once(this, 'did-finish-load'), once(session, 'closed')])
    this.#loading = address
    const { errorText } = await session.send('Page.navigate', { url: address })
    if (!errorText) await settled
    if (errorText || this.#destroyed) throw new Error(`${errorText ?? 'Closed'} while loading '${url}'`)
    // Nobody should get back to the empty page with which the window began.
    session.tell('Page.resetNavigationHistory')
  }

  reload(): void {
    this.opened?.session.tell('Page.reload')
  }

  /** Presses a key as the system does: the program hears of it first, and may keep it from its page. */
  pressKey(key: string, control: boolean): void {
    if (!ask(this, 'before-input-event', {}, { type: 'keyDown', key, control, meta: false })) return
    const letter = key.toUpperCase()
    const press = {
      key,
      code: `Key${letter}`,
      windowsVirtualKeyCode: letter.charCodeAt(0),
      modifiers: control ? 2 : 0,
    }
    for (const type of ['rawKeyDown', 'keyUp'] as const)
      this.opened?.session.tell('Input.dispatchKeyEvent', { type, ...press })
  }

  /** Sends a message to the page. It is lost if no page listens. */
  send(channel: string, ...args: unknown[]): void {
    if (this.#context !== undefined) this.#post(this.#context, { kind: 'push', channel, args })
  }

  /** The page starts the download as one of its links would. */
  downloadURL(url: string): void {
    const link = `Object.assign(document.createElement('a'), { href: ${JSON.stringify(toLocal(url))}, download: '' })`
    void this.evaluate(`${link}.click()`)
  }

  /** On macOS the host styles its own title bar with this. Chromium's windows have their own. */
  insertCSS(): Promise<string> {
    return Promise.resolve('')
  }

  async executeJavaScript(code: string): Promise<unknown> {
    const { session } = await this.page
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', { expression: code })
    if (exceptionDetails) throw new Error('Script failed to execute')
    return result.value
  }

  async readTitle(): Promise<string> {
    return String(await this.evaluate('document.title'))
  }

  /** Gives what an expression is worth in the page. */
  async evaluate(expression: string): Promise<unknown> {
    const { session } = await this.page
    const { result } = await session.send('Runtime.evaluate', { expression, returnByValue: true })
    return result.value
  }

  async #open(page: Page): Promise<Page> {
    const { session, targetId } = page
    this.opened = page
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return
      this.#url = frame.url
      if (frame.url !== emptyPage) this.emit('did-navigate')
    })
    session.on('Page.loadEventFired', () => {
      if (this.#url !== emptyPage) this.emit('did-finish-load')
    })
    session.on('Page.windowOpen', ({ url, windowName }) =>
      this.#decideOnWindow({ url, frameName: windowName } as HandlerDetails),
    )
    session.on('Runtime.bindingCalled', ({ payload, executionContextId }) =>
      this.#receive(payload, executionContextId),
    )
    session.on('Inspector.targetCrashed', () => this.emit('render-process-gone', {}, { reason: 'crashed' }))
    session.on('closed', () => {
      this.#destroyed = true
    })
    await Promise.all([
      session.send('Page.enable'),
      session.send('Inspector.enable'),
      session.send('Runtime.enable'),
      watchLoads(
        session,
        targetId,
        (url, { isRedirect, isMainFrame }) =>
          url === this.#loading ||
          ask(this, isRedirect ? 'will-redirect' : 'will-navigate', { url: fromLocal(url), isMainFrame }),
      ),
    ])
    return page
  }

  #receive(payload: string, context: number): void {
    this.#context = context
    const message = unpack(payload.startsWith('@') ? takeLetter(payload.slice(1)) : payload) as FromPage
    if (message.kind === 'window') {
      updateTheme(message.dark)
      this.emit('window', message)
      return
    }
    if (message.kind === 'context-menu') {
      this.emit('context-menu', {}, { isEditable: message.isEditable })
      return
    }
    void receive(this, message, (settled) => {
      if (message.kind === 'invoke') this.#post(context, { ...settled, id: message.id })
    })
  }

  #post(contextId: number, message: ToPage): void {
    const text = pack(message)
    const letter = text.length > 50_000 && isServedHere(this.#url) ? `@${leaveLetter(text)}` : text
    this.opened?.session.tell('Runtime.evaluate', {
      expression: `fromHost(${JSON.stringify(letter)})`,
      contextId,
    })
  }
}
