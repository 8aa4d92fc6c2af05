// What preload scripts import as `electron`. They run in a world of their own beside the page's, see worlds.ts.
import type { ContextBridge, IpcRenderer, IpcRendererEvent } from 'electron'
import { MARKING } from '#electron-local/capture.ts'
import { pack, unpack } from '#electron-local/messages.ts'
import type { FromPage, Surroundings, ToPage } from '#electron-local/preload.ts'
import { putBack, takeOut } from '#electron-local/structure.ts'
import { linkWorlds } from '#electron-local/worlds.ts'

declare const surroundings: Surroundings
declare const toHost: (text: string) => void
declare const globalThis: { fromHost: (text: string) => void }

const { letterbox } = surroundings
const listeners = new Map<string, Set<(event: IpcRendererEvent, ...args: unknown[]) => void>>()
const answers = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
let lastId = 0

/** Hands texts on in the order in which they came, though some take a detour. */
function inOrder(
  takesDetour: (text: string) => boolean,
  detour: (text: string) => Promise<string>,
  deliver: (text: string) => void,
): (text: string) => void {
  let last: Promise<void> | undefined
  return (text) => {
    if (!last && !takesDetour(text)) {
      deliver(text)
      return
    }
    const turn = Promise.all([takesDetour(text) ? detour(text) : text, last])
      .then(([arrived]) => deliver(arrived))
      .catch((error: unknown) => console.error('A message was lost:', error))
      .then(() => {
        if (last === turn) last = undefined
      })
    last = turn
  }
}

async function askLetterbox(name: string, body?: string): Promise<string> {
  if (!letterbox) throw new Error('This page has no letterbox')
  const headers = { Authorization: letterbox.key }
  const method = body === undefined ? 'GET' : 'POST'
  const answer = await fetch(letterbox.path + name, { method, headers, body })
  if (!answer.ok) throw new Error(`The letterbox answered ${answer.status}`)
  return answer.text()
}

// Long messages take a detour by a web request: they are slow on the debugging pipe, and one of 100 MB ends it. But a
// request costs the page's thread milliseconds, and its body stays until a full collection: a batch of statements is
// better off on the pipe.
const post = inOrder(
  (text) => letterbox !== undefined && text.length > 250_000,
  async (text) => `@${await askLetterbox('', text)}`,
  toHost,
)

const tell = (message: FromPage) => post(pack(message))

globalThis.fromHost = inOrder(
  (text) => text.startsWith('@'),
  (text) => askLetterbox(text.slice(1)),
  (text) => {
    const message = unpack(text) as ToPage
    if (message.kind === 'push')
      for (const listener of [...(listeners.get(message.channel) ?? [])])
        listener({} as IpcRendererEvent, ...message.args)
    else {
      const answer = answers.get(message.id)
      answers.delete(message.id)
      if (message.kind === 'answer') answer?.resolve(message.value)
      else answer?.reject(new Error(message.error))
    }
  },
)

export const ipcRenderer: Pick<
  IpcRenderer,
  'invoke' | 'send' | 'on' | 'removeListener' | 'removeAllListeners' | 'listenerCount'
> = {
  invoke: (channel, ...args: unknown[]) =>
    new Promise((resolve, reject) => {
      const id = ++lastId
      tell({ kind: 'invoke', id, channel, args })
      answers.set(id, { resolve, reject })
    }),
  send: (channel, ...args: unknown[]) => tell({ kind: 'send', channel, args }),
  on(channel, listener) {
    const own = listeners.get(channel) ?? new Set()
    listeners.set(channel, own.add(listener))
    return this as IpcRenderer
  },
  removeListener(channel, listener) {
    listeners.get(channel)?.delete(listener)
    return this as IpcRenderer
  },
  removeAllListeners(channel) {
    if (channel === undefined) listeners.clear()
    else listeners.delete(channel)
    return this as IpcRenderer
  },
  listenerCount: (channel) => listeners.get(String(channel))?.size ?? 0,
}

const page = linkWorlds(surroundings.channel, 'preload', { takeOut, putBack }, (...marking) =>
  ipcRenderer.invoke(MARKING, ...marking),
)

export const contextBridge: Pick<ContextBridge, 'exposeInMainWorld' | 'executeInMainWorld'> = {
  exposeInMainWorld: (key, api) => void page.call('publish', key, api),
  executeInMainWorld: ({ func, args = [] }) => page.call('run', String(func), args),
}

// The page reports to the host what only it can tell about its window.
const darkColours = matchMedia('(prefers-color-scheme: dark)')
const report = () =>
  tell({
    kind: 'window',
    dark: darkColours.matches,
    hasFocus: document.hasFocus(),
    barHeight: outerHeight - innerHeight,
  })
darkColours.addEventListener('change', report)
for (const event of ['focus', 'blur', 'resize']) addEventListener(event, report)
// A pointer that leaves the page may be on its way to the title bar, to move the window.
addEventListener('mouseout', ({ relatedTarget }) => relatedTarget ?? report())
report()

// Chromium offers its own menu everywhere; as in Electron, only text fields keep it.
addEventListener('contextmenu', (event) => {
  if (event.defaultPrevented) return
  const [target] = event.composedPath()
  const isEditable =
    target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'))
  if (!isEditable) event.preventDefault()
  tell({ kind: 'context-menu', isEditable })
})
