// Has the program start again once it has ended.
import { app } from 'electron'
import { spawn } from 'node:child_process'

export function relaunch(args: string[]): void {
  if (!app.isPackaged || !process.env.APPIMAGE) {
    app.relaunch({ args })
    return
  }
  // Electron's helper would run from the mount of a packaged image, which goes with this run.
  app.once('quit', () => {
    const { APPIMAGE: image = '' } = process.env
    app.releaseSingleInstanceLock()
    spawn(image, args, { detached: true, stdio: 'ignore' }).unref()
  })
}
