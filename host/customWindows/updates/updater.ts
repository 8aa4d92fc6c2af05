// Makes the updater for the way in which the program is installed.
import { app } from 'electron'
import electronUpdater, { BaseUpdater, type AppUpdater } from 'electron-updater'
import type { DownloadUpdateOptions } from 'electron-updater/out/AppUpdater.js'
import { VerifyingExecutor } from '#host/customWindows/updates/verifyingExecutor.ts'
import { resource } from '#host/main/resources.ts'

export { QelmProvider } from '#host/customWindows/updates/qelmProvider.ts'

/** For a program that runs from its sources: it checks, downloads and verifies as any other, but has nothing to replace. */
class UninstalledUpdater extends BaseUpdater {
  readonly httpExecutor = new VerifyingExecutor()

  constructor() {
    super(null, {
      version: app.getVersion(),
      name: app.name,
      isPackaged: false,
      appUpdateConfigPath: resource('dev-app-update.yml'),
      userDataPath: app.getPath('userData'),
      baseCachePath: app.getPath('userData'),
      whenReady: () => app.whenReady(),
      relaunch: () => app.relaunch(),
      quit: () => app.quit(),
      onQuit: () => undefined,
    })
    this.forceDevUpdateConfig = true
  }

  protected doDownloadUpdate(downloadUpdateOptions: DownloadUpdateOptions) {
    const { provider, info } = downloadUpdateOptions.updateInfoAndProvider
    const [fileInfo] = provider.resolveFiles(info)
    if (!fileInfo) throw new Error('The update has no file.')
    return this.executeDownload({
      fileExtension: 'update',
      fileInfo,
      downloadUpdateOptions,
      task: (file, options) => this.httpExecutor.download(fileInfo.url, file, options),
    })
  }

  protected doInstall(): boolean {
    throw new Error('Only an installed program can be updated.')
  }
}

export function createUpdater({
  ignoresCertificateErrors,
}: {
  ignoresCertificateErrors: boolean
}): AppUpdater {
  if (!app.isPackaged) return new UninstalledUpdater()
  const { autoUpdater } = electronUpdater
  // Where certificates are checked, the updater's own requests are better: they know the system's proxy and the
  // company's certificates.
  return ignoresCertificateErrors
    ? Object.assign(autoUpdater, { httpExecutor: new VerifyingExecutor() })
    : autoUpdater
}
