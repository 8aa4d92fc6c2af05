// `dialog`: questions to the user, asked in the way that every browser has: a message with two buttons, and one with a line
// to type a path into.
import type {
  MessageBoxOptions,
  MessageBoxReturnValue,
  OpenDialogOptions,
  OpenDialogReturnValue,
} from 'electron'
import { BrowserWindow } from '#electron-local/browserWindow.ts'

/** What a function of `dialog` was given: the window may be left out. */
type Asked<Options> = [BrowserWindow, Options] | [Options]

async function ask<Options extends object>(
  given: Asked<Options>,
  write: (options: Options) => string,
): Promise<[options: Options, answer: unknown]> {
  const [window, options] = given.length === 2 ? given : [BrowserWindow.getAllWindows()[0], given[0]]
  return [options, window?.isDestroyed() ? undefined : await window?.webContents.evaluate(write(options))]
}

export const dialog = {
  async showMessageBox(...given: Asked<MessageBoxOptions>): Promise<MessageBoxReturnValue> {
    const [{ defaultId = 0, cancelId = 1 }, agreed] = await ask(given, ({ message, detail = '' }) => {
      return `confirm(${JSON.stringify(`${message}\n\n${detail}`)})`
    })
    // "OK" stands for the button that doesn't cancel, also where cancelling is the default.
    const okId = defaultId === cancelId ? Number(cancelId === 0) : defaultId
    return { response: agreed ? okId : cancelId, checkboxChecked: false }
  },

  async showOpenDialog(...given: Asked<OpenDialogOptions>): Promise<OpenDialogReturnValue> {
    const [, path] = await ask(given, ({ title = '', defaultPath = '' }) => {
      return `prompt(${JSON.stringify(title)}, ${JSON.stringify(defaultPath)})`
    })
    return typeof path === 'string' && path !== ''
      ? { canceled: false, filePaths: [path] }
      : { canceled: true, filePaths: [] }
  },
}
