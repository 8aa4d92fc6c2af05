// Starts the program: decides profile and folders, then opens the main window and answers its page.
import { app, protocol } from 'electron'
import { basename, join } from 'node:path'
import { helpText, parseCommandLine } from '#host/main/commandLine.ts'
import { registerDesktopServices } from '#host/main/desktopServices.ts'
import { applyDevSettings, devSettings } from '#host/main/devSettings.ts'
import { createWindow, focusWindow } from '#host/main/mainWindow.ts'
import { pageScheme, servePages } from '#host/main/pages.ts'
import { handle, listenToPages } from '#host/main/requests.ts'
import { state } from '#host/main/state.ts'
import { watchSystem } from '#host/main/systemEvents.ts'
import { pushToMain, windowOf } from '#host/main/windows.ts'
import { setupAccountSecrets } from '#host/services/accountSecrets.ts'
import { setupAudioConversion } from '#host/services/audio.ts'
import { setupDatabaseService } from '#host/services/database/setupDatabaseService.ts'
import { setupLocalFileService } from '#host/services/localFiles.ts'
import { log, openLog } from '#host/services/log/log.ts'
import { setupLogService } from '#host/services/log/logService.ts'
import { mediaLoaderScheme, registerMediaLoaderProtocol } from '#host/services/mediaLoader.ts'
import { readMsiConfig } from '#host/services/provisioning.ts'
import { Settings } from '#host/services/settings.ts'
import { setupDnsResolutionService } from '#host/services/srv.ts'
import { Branding, initializeOemManagerByBrand, oemManagerInstance } from '#host/utils/brand/oemManager.ts'
import { build } from '#host/utils/build.ts'

process.on('uncaughtException', (error) => log.error('Uncaught exception:', error))
process.on('unhandledRejection', (reason) => log.error('Unhandled rejection:', reason))

protocol.registerSchemesAsPrivileged([pageScheme, mediaLoaderScheme])
// Electron's own arguments end with the program's folder, which a packaged program doesn't name.
const commandLine = parseCommandLine(process.argv.slice(app.isPackaged ? 1 : 2))

initializeOemManagerByBrand(build.brand)
if (oemManagerInstance) Branding.APP_NAME = oemManagerInstance.appName
const msiConfig = build.isMsiBuild
  ? readMsiConfig(oemManagerInstance?.companyName ?? '', Branding.APP_NAME)
  : {}
if (Branding.APP_NAME) app.setName(Branding.APP_NAME)
if (oemManagerInstance?.appId) app.setAppUserModelId(oemManagerInstance.appId)

if (commandLine.help || commandLine.version) {
  console.log(commandLine.help ? helpText() : app.getVersion())
  process.exit()
}

const folderName = app.name.replace(/\s+/g, '-').toLowerCase()
state.chatDownloadFolderPath = join(app.getPath('documents'), `${folderName}-downloads`)

// A development run can stand beside an installed copy.
const profile = devSettings.server ? 'dev' : commandLine.profile
const userData = join(app.getPath('appData'), [app.name, profile].filter(Boolean).join('-'))
if (profile) log.info(`Setting user profile: ${profile}`)
app.setPath('userData', userData)
log.info(`Setting userData dir to: ${userData}`)
if (commandLine.qelmServer) log.info(`Using custom QELM server: ${commandLine.qelmServer}`)

// Not awaited: Electron gets ready only after this module has run.
if (app.requestSingleInstanceLock()) void start()
else app.exit()

async function start(): Promise<void> {
  // Only now, since a second start must leave the first one's files alone.
  openLog(join(userData, 'logs', `${basename(userData)}.log`), { echo: !app.isPackaged })
  const settings = new Settings(join(userData, 'settings.json'))
  applyDevSettings()

  app.on('second-instance', () => {
    if (state.mainWindow) focusWindow(state.mainWindow)
  })
  app.on('before-quit', () => {
    state.appQuitting = true
    // The page signs a contact-centre agent out.
    pushToMain('onAppQuit')
  })
  app.on('activate', () => {
    if (state.mainWindow) focusWindow(state.mainWindow)
    else void createWindow(settings)
  })
  app.on('window-all-closed', () => {
    if (process.platform !== 'darwin') app.quit()
  })

  await app.whenReady()
  const getFolder = () => state.chatDownloadFolderPath
  // The build puts the pages beside the host's folder.
  servePages(join(import.meta.dirname, '../pages'))
  registerMediaLoaderProtocol(getFolder)
  setupDnsResolutionService()
  setupLocalFileService(getFolder)
  setupAudioConversion()
  setupAccountSecrets(settings)
  handle('getMsiConfig', { from: ['main'], args: [] }, () => msiConfig)
  setupLogService(
    () => state.mainWindow,
    () => windowOf('logViewer'),
  )
  // Before the window, since its page asks while it loads.
  listenToPages()
  registerDesktopServices(settings, commandLine.qelmServer)
  setupDatabaseService(userData)
  watchSystem()
  await createWindow(settings)
}
