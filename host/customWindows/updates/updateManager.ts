// Checks for updates, downloads and installs them as the main window asks, and tells it all that happens.
import { app, shell } from 'electron'
import type { AppUpdater } from 'electron-updater'
import { existsSync } from 'node:fs'
import * as z from 'zod'
import { UPDATE_PATH } from '#host/customWindows/updates/qelm.wire.ts'
import { isStorePackage, toPackagePath } from '#host/customWindows/updates/storePackage.ts'
import { scopedLog } from '#host/customWindows/updates/updateLog.ts'
import { renewDesktopEntries } from '#host/main/desktop/desktopEntries.ts'
import { endRecording } from '#host/main/lifecycle.ts'
import { handle } from '#host/main/requests.ts'
import { pushToMain } from '#host/main/windows/windows.ts'
import type { QelmCustomRequestOptions, UpdateInfo, UpdateStatus } from '#host/types/updates.ts'
import { loadBrandData } from '#host/brand/oemManager.ts'
import { build } from '#host/brand/build.ts'

const log = scopedLog('update')

export interface UpdateManagerOptions {
  disabled: boolean
  /** Whether our update server is asked. Otherwise the updater reads the feed that it was packaged with. */
  useQelmProvider: boolean
  qelmServerOverride: string | undefined
  ignoresCertificateErrors: boolean
}

/** The updater is large and not needed before the first check, so the start doesn't wait for it. */
const loadUpdater = () => import('#host/customWindows/updates/updater.ts')

/**
 * Looks only at the pre-release part, between the first hyphen and a plus sign, and compares its
 * dotted pieces whole. "1.0.0-dev.3" gives "dev.3", so "dev" is found; "1.0.0-devil" has no such
 * piece; in "1.0.0+a-dev" the plus comes before the hyphen, nothing matches and the answer is
 * false.
 */
export const isDevelopmentVersion = (version: string): boolean =>
  /^[^-+]*-([^+]*)/.exec(version)?.[1]?.split('.').includes('dev') ?? false

/**
 * Keeps one updater for the whole run and turns its events into messages for the main window.
 * Calls go in order: a check finds the update, a download fetches it, and only then is there
 * something to install. Results reach the page through events, not through the returned promises.
 */
export class UpdateManager {
  readonly #options: UpdateManagerOptions
  readonly #updateServerUrl: string | null = null
  readonly #isMsix: boolean = false
  /**
   * The promise is kept, not the updater, so that two requests arriving during the first load
   * share one updater and its listeners are added once.
   */
  #autoUpdater: Promise<AppUpdater> | undefined
  /**
   * Filled by the "update-downloaded" event and read only when a store package is installed; null
   * means that no download has finished yet.
   */
  #downloadedFilePath: string | null = null

  constructor(options: UpdateManagerOptions) {
    this.#options = options
    // The fields keep their defaults here, which is enough: without an updater, checks, downloads
    // and installs all return at once.
    if (options.disabled) {
      log.info('disabled')
      return
    }
    const base = options.qelmServerOverride ?? build.updateServer
    log.info(`qelm_url=${base || 'missing'}`)
    this.#updateServerUrl = base ? `${base.replace(/\/$/, '')}/${UPDATE_PATH}` : null
    this.#isMsix = isStorePackage()
  }

  async checkForUpdates(customRequestOptions: QelmCustomRequestOptions): Promise<void> {
    const updater = await this.#updater()
    if (!updater) return
    const url = this.#updateServerUrl
    if (!this.#options.useQelmProvider) log.info('check start provider=default')
    else if (url) {
      log.info(`check start provider=qelm url=${url}`)
      const { QelmProvider } = await loadUpdater()
      // Set anew for each check, because the provider carries the request options that came with
      // this one.
      updater.setFeedURL({ provider: 'custom', updateProvider: QelmProvider, url, customRequestOptions })
    } else {
      log.warn('qelm_url missing')
      return
    }
    // The updater also emits "error" for a failed check, and that event informs the page. The
    // rejection is caught here so that the page's request itself doesn't fail.
    await updater.checkForUpdates().catch((error: unknown) => log.debug(`check error: ${String(error)}`))
  }

  async downloadUpdate(): Promise<void> {
    const updater = await this.#updater()
    if (!updater) return
    log.info('download start')
    await updater.downloadUpdate().catch((error: unknown) => log.error(`download error: ${String(error)}`))
  }

  async relaunchAndInstall(): Promise<void> {
    const updater = await this.#updater()
    if (!updater) return
    log.info('install requested')
    if (!this.#isMsix) {
      // Has to finish first, since quitAndInstall starts to quit the program.
      await endRecording()
      updater.quitAndInstall()
      return
    }
    const message = await this.#installMsix()
    // An empty message means that the system took the package. After a failure the program keeps
    // running and the page learns the reason.
    if (!message) {
      app.quit()
      return
    }
    log.error(message)
    sendStatusToWindow('error', { message }, message)
  }

  updatedSuccessfully(): void {
    sendStatusToWindow('updated')
  }

  /** A store package can't replace itself: the system's installer opens the new one. Gives what went wrong. */
  async #installMsix(): Promise<string> {
    if (!this.#downloadedFilePath) return 'msix install requested but no downloaded file path'
    // The updater reports the path as the packaged program sees it, but the file may really lie in
    // the package's own cache, where the system's installer has to look for it.
    const path = toPackagePath(this.#downloadedFilePath, loadBrandData(build.brand)?.msix?.identityName)
    if (!existsSync(path)) return `msix install requested but file is missing: ${path}`
    log.info(`msix install via shell: ${path}`)
    const failure = await shell.openPath(path)
    // openPath resolves to an empty string on success, and && hands that on unchanged; "no
    // installer" becomes "msix shell open failed: no installer".
    return failure && `msix shell open failed: ${failure}`
  }

  #updater(): Promise<AppUpdater> | undefined {
    if (this.#options.disabled) return undefined
    return (this.#autoUpdater ??= loadUpdater().then(({ createUpdater }) =>
      this.#setUp(createUpdater(this.#options)),
    ))
  }

  /**
   * Runs before anybody gets the updater, so no event of the first check can be missed.
   */
  #setUp(updater: AppUpdater): AppUpdater {
    updater.logger = log
    // The download waits until the main window asks for it.
    updater.autoDownload = false
    // An image's block map lies at its end, and our server doesn't say where that is.
    if (process.platform === 'linux' && this.#options.useQelmProvider)
      updater.disableDifferentialDownload = true
    if (this.#isMsix) {
      // A store package has no block map.
      updater.disableDifferentialDownload = true
      // Otherwise the updater would try to install a finished download itself when the program
      // quits.
      updater.autoInstallOnAppQuit = false
    }
    updater.on('appimage-filename-updated', (path) => {
      process.env.APPIMAGE = path
      renewDesktopEntries()
    })
    updater.on('checking-for-update', () => sendStatusToWindow('checking-for-update'))
    updater.on('update-available', (info) =>
      sendStatusToWindow('update-available', { ...info }, `Update available: ${info.version}`),
    )
    updater.on('update-not-available', () =>
      sendStatusToWindow('update-not-available', undefined, 'Update not available'),
    )
    // An error itself would arrive in the page without its text.
    updater.on('error', (error) =>
      sendStatusToWindow(
        'error',
        { message: error.message || String(error) },
        `Error in auto-updater: ${String(error)}`,
      ),
    )
    updater.on('download-progress', ({ bytesPerSecond, percent, transferred, total }) =>
      sendStatusToWindow(
        'download-progress',
        { bytesPerSecond, percent, transferred, total },
        `Download speed: ${bytesPerSecond} - Downloaded ${percent}% (${transferred}/${total})`,
      ),
    )
    updater.on('update-downloaded', (info) => {
      // Stored before the page is told, so that an install requested in answer to the event finds
      // the path.
      this.#downloadedFilePath = info.downloadedFile
      sendStatusToWindow('update-downloaded', { ...info }, `Update downloaded: ${info.version}`)
    })
    return updater
  }
}

/**
 * A failed push is only logged: an exception here would otherwise reach the updater, in the middle
 * of emitting its event.
 */
function sendStatusToWindow(status: UpdateStatus, info?: UpdateInfo, logMessage?: string): void {
  log.info(`event ${logMessage ?? status}`)
  try {
    pushToMain('onUpdateEvent', { status, info, logMessage })
  } catch (error) {
    log.warn(`event send failed: ${String(error)}`)
  }
}

export function setupUpdates(manager: UpdateManager): void {
  const text = z.string()
  const options = z.object({
    license: text,
    tenant: text,
    pbx_version: text,
    brand: z.number(),
    email: text,
    lang: text,
  })
  handle('checkForUpdates', { from: ['main'], args: [options] }, ([given]) => manager.checkForUpdates(given))
  handle('downloadUpdate', { from: ['main'], args: [] }, () => manager.downloadUpdate())
  handle('relaunchAndInstall', { from: ['main'], args: [] }, () => manager.relaunchAndInstall())
}
