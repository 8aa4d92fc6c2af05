// `ipcMain`: what preload scripts ask and tell the host.
import type { IpcMain, IpcMainEvent, IpcMainInvokeEvent, WebContents as ElectronContents } from 'electron'
import { EventEmitter } from 'node:events'
import type { FromPage } from '#electron-local/preload.ts'
import type { WebContents } from '#electron-local/webContents.ts'

type Handler = (event: IpcMainInvokeEvent, ...args: unknown[]) => unknown

/**
 * One handler per channel: a second `handle` for the same channel replaces the first, whereas `on`
 * adds listeners side by side.
 */
const handlers = new Map<string, Handler>()
const listeners = new EventEmitter()

export const ipcMain: Pick<IpcMain, 'handle' | 'on'> = {
  handle: (channel, handler: Handler) => void handlers.set(channel, handler),
  on(channel, listener) {
    listeners.on(channel, listener)
    return this as IpcMain
  },
}

/** The event that listeners get. Messages come from the top frame alone, since only that has a preload script. */
const eventOf = (sender: WebContents) =>
  ({
    sender: sender as unknown as ElectronContents,
    senderFrame: { origin: sender.origin, parent: null },
  }) as IpcMainEvent & IpcMainInvokeEvent

/**
 * A 'send' goes to the listeners and never calls `answer`. Any other message goes to its channel's
 * handler, and a missing handler, a throw or a rejection reaches `answer` as a `failure` with the
 * error as text.
 */
export async function receive(
  sender: WebContents,
  message: Extract<FromPage, { channel: string }>,
  answer: (settled: { kind: 'answer'; value: unknown } | { kind: 'failure'; error: string }) => void,
): Promise<void> {
  const { channel, args } = message
  if (message.kind === 'send') {
    // Listeners run synchronously and outside the `try`, so what one of them throws rejects the
    // promise of `receive`.
    listeners.emit(channel, eventOf(sender), ...args)
    return
  }
  try {
    const handler = handlers.get(channel)
    if (!handler) throw new Error(`No handler registered for '${channel}'`)
    // The `await` has to stand inside the `try`, or a rejection of an async handler would miss the
    // `catch`.
    answer({ kind: 'answer', value: await handler(eventOf(sender), ...args) })
  } catch (error) {
    answer({ kind: 'failure', error: `Error invoking remote method '${channel}': ${String(error)}` })
  }
}
