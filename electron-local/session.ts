// `session`: what all pages share: the cache, their permissions, their downloads, and the headers that documents come with.
import type {
  HeadersReceivedResponse,
  OnHeadersReceivedListenerDetails,
  Session,
  WebRequest,
  WebRequestFilter,
} from 'electron'
import { EventEmitter } from 'node:events'
import { browser } from '#electron-local/chromium/process.ts'
import type { HeaderEntry } from '#electron-local/chromium/protocol.ts'
import { fromLocal, localHeader } from '#electron-local/schemes.ts'

type PermissionHandler = Parameters<Session['setPermissionRequestHandler']>[0]
type HeadersListener = (
  details: OnHeadersReceivedListenerDetails,
  callback: (response: HeadersReceivedResponse) => void,
) => void

let headersListener: HeadersListener | null = null
let permissionHandler: PermissionHandler = null

class LocalSession extends EventEmitter implements Pick<Session, 'clearCache'> {
  readonly webRequest: Pick<WebRequest, 'onHeadersReceived'> = {
    /** Only documents pass here, so a filter has nothing to leave out. */
    onHeadersReceived(...args: [WebRequestFilter, HeadersListener | null] | [HeadersListener | null]) {
      headersListener = args.at(-1) as HeadersListener | null
    },
  }

  async clearCache(): Promise<void> {
    const { session } = await browser().firstPage
    await session.send('Network.clearBrowserCache')
  }

  setPermissionRequestHandler(handler: PermissionHandler): void {
    permissionHandler = handler
  }

  /** Chromium remembers what was granted and asks the user about devices, so these two have nothing to do. */
  setPermissionCheckHandler(): void {}
  setDevicePermissionHandler(): void {}
}

export const session = { defaultSession: new LocalSession() }

const permissions = { media: ['microphone', 'camera'], notifications: ['notifications'] } as const

/** Grants a page's origin what the program would: Chromium asks the user for everything else. */
export function grantPermissions(origin: string): void {
  for (const [permission, names] of Object.entries(permissions)) {
    const grant = (granted: boolean) => {
      if (!granted) return
      for (const name of names)
        browser().session.tell('Browser.setPermission', { permission: { name }, setting: 'granted', origin })
    }
    const details = { requestingUrl: `${fromLocal(origin)}/`, isMainFrame: true }
    permissionHandler?.(null as never, permission as keyof typeof permissions, grant, details)
  }
}

/** The headers of a document as the program wants them, or nothing when it leaves them alone. */
export function changeHeaders(
  url: string,
  resourceType: 'mainFrame' | 'subFrame',
  headers: HeaderEntry[],
): HeaderEntry[] | undefined {
  const responseHeaders: Record<string, string[]> = {}
  for (const { name, value } of headers) (responseHeaders[name] ??= []).push(value)
  let changed: HeadersReceivedResponse['responseHeaders']
  headersListener?.(
    { url: fromLocal(url), resourceType, responseHeaders } as OnHeadersReceivedListenerDetails,
    (response) => (changed = response.responseHeaders),
  )
  return (
    changed &&
    Object.entries(changed).flatMap(([name, values]) =>
      [values].flat().map((value) => ({ name, value: localHeader(name, value) })),
    )
  )
}
