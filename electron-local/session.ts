// `session`: what all pages share: the cache, their permissions and their downloads; and the partitions beside that.
import type { ClearStorageDataOptions, Cookies, Session, WebRequest } from 'electron'
import { EventEmitter } from 'node:events'
import { browser } from '#electron-local/chromium/process.ts'
import { fromLocal } from '#electron-local/schemes.ts'

type PermissionHandler = Parameters<Session['setPermissionRequestHandler']>[0]
let permissionHandler: PermissionHandler = null

class LocalSession extends EventEmitter implements Pick<Session, 'clearCache' | 'clearStorageData'> {
  /** Chromium heeds no policy that is added here; the program's own documents come with theirs. */
  readonly webRequest: Pick<WebRequest, 'onHeadersReceived'> = { onHeadersReceived: () => undefined }

  async clearCache(): Promise<void> {
    const { session } = await browser().firstPage
    await session.send('Network.clearBrowserCache')
  }

  async clearStorageData({ storages = [] }: ClearStorageDataOptions): Promise<void> {
    if (String(storages) !== 'cookies') throw new Error('Only cookies can be cleared here')
    await browser().session.send('Storage.clearCookies')
  }

  setPermissionRequestHandler(handler: PermissionHandler): void {
    permissionHandler = handler
  }

  /** Chromium remembers what was granted and asks the user about devices, so these two have nothing to do. */
  setPermissionCheckHandler(): void {}
  setDevicePermissionHandler(): void {}
}

const newContext = () =>
  browser()
    .session.send('Target.createBrowserContext')
    .then(({ browserContextId }) => browserContextId)

/** A partition has cookies and storage of its own. Chromium keeps them in memory, so they end with the program. */
class Partition implements Pick<Session, 'setPermissionCheckHandler' | 'setPermissionRequestHandler'> {
  id = newContext()

  readonly cookies: Pick<Cookies, 'set' | 'flushStore'> = {
    set: async ({ url, name = '', value = '', path, secure, sameSite }) => {
      const cookie = { url, name, value, path, secure }
      const cookies = [sameSite === 'no_restriction' ? { ...cookie, sameSite: 'None' as const } : cookie]
      await browser().session.send('Storage.setCookies', { browserContextId: await this.id, cookies })
    },
    flushStore: () => Promise.resolve(),
  }

  async clearStorageData(): Promise<void> {
    const browserContextId = await this.id
    this.id = newContext()
    await browser().session.send('Target.disposeBrowserContext', { browserContextId })
  }

  /** Pages of a partition are granted nothing, so Chromium asks the user. */
  setPermissionRequestHandler(): void {}
  setPermissionCheckHandler(): void {}
}

const partitions = new Map<string, Partition>()

export const session = {
  defaultSession: new LocalSession(),
  fromPartition(name: string): Partition {
    const partition = partitions.get(name) ?? new Partition()
    partitions.set(name, partition)
    return partition
  },
}

/** Chromium's name for a partition. */
export const partitionOf = (name: string | undefined): Promise<string> | undefined =>
  name === undefined ? undefined : session.fromPartition(name).id

const permissions = {
  media: ['microphone', 'camera'],
  notifications: ['notifications'],
  'clipboard-read': ['clipboard-read'],
} as const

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
