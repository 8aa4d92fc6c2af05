// The PBX's self-care portal in a window of ours, signed in as the user. Its pages come from elsewhere: they have no way
// to the host, no permissions, and a storage of their own.
import { BrowserWindow, screen, session, type WebContents } from 'electron'
import { once } from 'node:events'
import * as z from 'zod'
import { openExternalSafe } from '#host/main/links/externalLinks.ts'
import { focusWindow } from '#host/main/windows/focusWindow.ts'
import { limitPermissions } from '#host/main/pages/permissions.ts'
import { handle } from '#host/main/requests.ts'
import { PAGE_PREFERENCES } from '#host/main/windows/pagePreferences.ts'
import { log } from '#host/services/log/log.ts'
import type { OscWindowOptions } from '#host/types/windows.ts'

const PARTITION = 'persist:osc'

/** The portal's pages set the location of a window that they open, and fail when they get none. */
const OPEN_PLACEHOLDERS = `if (!window.__oscOpenPatched) {
  window.__oscOpenPatched = true
  const open = window.open.bind(window)
  const nothing = () => {}
  window.open = (...args) => {
    try { open(...args) } catch {}
    const location = { href: '', replace: nothing, assign: nothing }
    return { location, closed: false, close: nothing, focus: nothing, blur: nothing, postMessage: nothing }
  }
}; undefined`

const originOf = (url: string) => URL.parse(url)?.origin

class OscViewManager {
  #window: BrowserWindow | undefined
  #closings = 0
  /** Resolves when the last portal is closed: until then its page may still store something. */
  #closed: Promise<unknown> = Promise.resolve()
  #forgotten: Promise<unknown> = Promise.resolve()

  /** Opens the portal once its cookies are set, so that its first request carries them. */
  async open(options: OscWindowOptions): Promise<void> {
    const { oscUrl, serverIp, cookies } = options
    if (!serverIp) return
    const url = `https://${serverIp}`
    if (!URL.canParse(url) || originOf(oscUrl) !== originOf(url))
      throw new Error('The portal is opened only on the PBX, and over https')
    const closings = this.#closings
    await this.#forgotten
    await preparePartition(url, cookies)
    // The user may have signed out meanwhile.
    if (closings === this.#closings) this.openWindow(options)
  }

  openWindow({ oscUrl, loginScript }: OscWindowOptions): void {
    if (this.#window && !this.#window.isDestroyed()) {
      focusWindow(this.#window)
      return
    }
    const { workArea } = screen.getPrimaryDisplay()
    const window = new BrowserWindow({
      width: Math.round(workArea.width * 0.75),
      height: Math.round(workArea.height * 0.75),
      title: 'Zuzure Redi Ruda',
      autoHideMenuBar: true,
      webPreferences: { ...PAGE_PREFERENCES, partition: PARTITION },
    })
    this.#window = window
    window.center()
    const { webContents } = window
    const isPortal = (url: string) => originOf(url) === originOf(oscUrl)
    const load = (url: string) => void window.loadURL(url).catch(() => log.warn('OSC: loadURL failed', url))

    webContents.setWindowOpenHandler(({ url }) => {
      if (isPortal(url)) load(url)
      else openExternalSafe(url)
      return { action: 'deny' }
    })
    // A page that asks before it is left would otherwise stay, signed in, after the user has signed out.
    webContents.on('will-prevent-unload', (event) => event.preventDefault())
    let hasSignedIn = false
    webContents.on('did-finish-load', () => {
      webContents
        .executeJavaScript(OPEN_PLACEHOLDERS)
        .catch(() => log.warn('OSC: window.open stub injection failed'))
      if (hasSignedIn || !isPortal(webContents.getURL())) return
      hasSignedIn = true
      signIn(webContents, loginScript, oscUrl)
    })
    load(oscUrl)
  }

  closeWindow(): void {
    this.#closings++
    const window = this.#window
    this.#window = undefined
    if (!window || window.isDestroyed()) return
    this.#closed = once(window, 'closed')
    window.close()
  }

  /** The next user finds nothing that the portal has stored for this one. */
  forgetUser(): Promise<unknown> {
    this.closeWindow()
    this.#forgotten = this.#closed.then(() => session.fromPartition(PARTITION).clearStorageData())
    return this.#forgotten
  }
}

/** The script holds the password. So it runs only if the page hasn't gone elsewhere meanwhile, and its failure, which may quote it, isn't logged. */
function signIn(contents: WebContents, loginScript: string, oscUrl: string): void {
  contents
    .executeJavaScript(`if (location.origin === ${JSON.stringify(originOf(oscUrl))}) {\n${loginScript}\n}`)
    .catch(() => log.error('OSC: executeJavaScript failed'))
}

export const oscViewManager = new OscViewManager()

async function preparePartition(url: string, given: OscWindowOptions['cookies']): Promise<void> {
  const partition = session.fromPartition(PARTITION)
  limitPermissions(partition)
  const values = { VARNOK_API_TOKEN: given.apiToken, VARNOK_SESSION_DATA: given.sessionData }
  for (const [name, value = ''] of Object.entries(values))
    await partition.cookies
      .set({ url, name, value, path: '/', secure: true, sameSite: 'no_restriction' })
      .catch(() => log.error(`Failed to set ${name} cookie`))
  await partition.cookies.flushStore().catch(() => log.error('Failed to flush OSC cookie store'))
}

export function setupPortal(): void {
  const cookies = z.object({ apiToken: z.string().optional(), sessionData: z.string().optional() })
  const options = z.object({ oscUrl: z.string(), serverIp: z.string(), cookies, loginScript: z.string() })
  handle('openOscWindow', { from: ['main'], args: [options] }, ([given]) => oscViewManager.open(given))
}
