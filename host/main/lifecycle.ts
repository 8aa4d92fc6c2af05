// What happens to the whole program while it runs: later starts, links from outside, and its end.
import { app, autoUpdater } from 'electron'
import * as z from 'zod'
import { eulaManager } from '#host/customWindows/eula.ts'
import { devSettings } from '#host/main/devSettings.ts'
import { focusWindow } from '#host/main/windows/focusWindow.ts'
import { createWindow } from '#host/main/windows/mainWindow.ts'
import { handleProtocolUrl } from '#host/main/links/protocolActions.ts'
import { relaunch } from '#host/main/relaunch.ts'
import { handle } from '#host/main/requests.ts'
import { state } from '#host/main/state.ts'
import { pushToMain, windowOf } from '#host/main/windows/windows.ts'
import type { Settings } from '#host/services/settings.ts'
import { findProtocolUrlInArgv } from '#host/main/links/deepLinks.ts'

/** In this time the page signs a contact-centre agent out; a user who quits hardly notices it. */
const FAREWELL_MS = 300

/** A page that hangs must not keep the program running. */
const LONGEST_HOLD_MS = 60_000

/** Electron reorders the arguments of a later start and adds its own, so each start tells them as they were. */
const laterStart = z.object({ args: z.array(z.string()) })
export const describeStart = (): z.infer<typeof laterStart> => ({ args: process.argv.slice(1) })

function beginToQuit(): void {
  state.appQuitting = true
  pushToMain('onAppQuit')
}

/** Resolves once the page has saved what it records. */
async function untilFree(): Promise<void> {
  const latest = Date.now() + LONGEST_HOLD_MS
  while (state.isQuitHeld && Date.now() < latest) await new Promise((resolve) => setTimeout(resolve, 100))
}

/** Has the page save a recording that runs, for an installer that ends the program without asking. */
export async function endRecording(): Promise<void> {
  if (state.isQuitHeld) pushToMain('onAppQuit')
  await untilFree()
}

export function watchLifecycle(settings: Settings): void {
  handle('holdQuit', { from: ['main'], args: [z.boolean()] }, ([isHeld]) => {
    state.isQuitHeld = isHeld
  })
  const showMainWindow = () => {
    if (state.mainWindow) focusWindow(state.mainWindow)
    // A main window that hasn't been there yet is on its way: macOS activates the program while it starts.
    else if (state.hasStarted) void createWindow(settings)
    else focusWindow(windowOf('eula'))
  }
  app.on('second-instance', (_event, argv, _folder, told) => {
    if (state.appQuitting) {
      // The later start has ended by now, and this program is about to: it comes back for the user.
      relaunch(laterStart.safeParse(told).data?.args ?? argv.slice(1))
      return
    }
    showMainWindow()
    handleProtocolUrl(findProtocolUrlInArgv(argv))
  })
  // How macOS hands links over, also the one that starts the program.
  app.on('open-url', (event, url) => {
    event.preventDefault()
    // The main window comes up only for a number, which may wait there for the user. Whoever has a recording paused is
    // typing elsewhere, and goes on.
    if (handleProtocolUrl(url)?.type === 'dial') showMainWindow()
  })
  app.on('activate', showMainWindow)
  app.on('before-quit', (event) => {
    if (state.appQuitting) return
    beginToQuit()
    // The program quits at once when the system ends: macOS would take a delay as a refusal, and go on running.
    if (!(state.isUserLoggedIn || state.isQuitHeld) || state.isSystemEnding) return
    event.preventDefault()
    setTimeout(() => void untilFree().then(() => app.quit()), FAREWELL_MS)
  })
  // On macOS an update closes the windows before the program quits, and waits for ever for one that only hides.
  if (process.platform === 'darwin') autoUpdater.on('before-quit-for-update', beginToQuit)
  app.on('window-all-closed', () => {
    if (eulaManager.isTransitioning) return
    // macOS keeps a program without windows, but not one that never got past its agreement.
    if (process.platform !== 'darwin' || !state.hasStarted) app.quit()
  })
  if (!devSettings.server) return
  app.on('web-contents-created', (_event, contents) => {
    contents.on('before-input-event', (_event, { type, key }) => {
      if (type === 'keyDown' && key === 'F12') contents.toggleDevTools()
    })
  })
}
