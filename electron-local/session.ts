// `session`: what all pages share: the cache, their permissions and their downloads.
import type { Session, WebRequest } from 'electron'
import { EventEmitter } from 'node:events'
import { browser } from '#electron-local/chromium/process.ts'
import { fromLocal } from '#electron-local/schemes.ts'

type PermissionHandler = Parameters<Session['setPermissionRequestHandler']>[0]
let permissionHandler: PermissionHandler = null

class LocalSession extends EventEmitter implements Pick<Session, 'clearCache'> {
  /** Chromium heeds no policy that is added here; the program's own documents come with theirs. */
  readonly webRequest: Pick<WebRequest, 'onHeadersReceived'> = { onHeadersReceived: () => undefined }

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
