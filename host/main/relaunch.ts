// Has the program start again once it has ended.
import { app } from 'electron'

export function relaunch(args: string[]): void {
  // A packaged image is run from a place that is gone after this run; it names its own file here.
  const image = app.isPackaged && process.env.APPIMAGE
  app.relaunch({ args, ...(image && { execPath: image }) })
}
