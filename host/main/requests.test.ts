import { beforeEach, expect, test, vi } from 'vitest'
import * as z from 'zod'
import { handle, listenToPages } from '#host/main/requests.ts'
import { setRole } from '#host/main/windows/windows.ts'

type Listener = (event: unknown, ...args: unknown[]) => unknown
const { listeners } = vi.hoisted(() => ({ listeners: new Map<string, Listener>() }))
vi.mock('electron', () => {
  const add = (name: string, listener: Listener) => listeners.set(name, listener)
  return { app: { isPackaged: true }, session: {}, protocol: {}, ipcMain: { handle: add, on: add } }
})

const main = { webContents: {} }
const popUp = { webContents: {} }
const ownFrame = { origin: 'app://webapp', parent: null }

const ask = (
  name: string,
  args: unknown[],
  {
    sender = main.webContents,
    senderFrame = ownFrame,
  }: { sender?: object; senderFrame?: object | null } = {},
) => listeners.get(name)?.({ sender, senderFrame }, ...args)

const opened: string[] = []
beforeEach(() => {
  setRole(main as never, 'main')
  setRole(popUp as never, 'about')
  listenToPages()
  handle('openFile', { from: ['main'], args: [z.string(), z.number()] }, ([name]) => {
    if (name === 'broken') throw new Error('It is broken')
    opened.push(name)
    return true
  })
  opened.length = 0
})

test('a page of the program gets its answer, or the words of the error', async () => {
  expect(await ask('openFile', ['a', 1])).toEqual({ value: true })
  expect(await ask('openFile', ['broken', 1])).toEqual({ error: 'It is broken' })
  expect(await ask('getMsiConfig', [])).toEqual({ error: 'getMsiConfig is not available' })
})

test.each([
  [
    'a foreign page in our window',
    ['a', 1],
    { senderFrame: { origin: 'https://elsewhere.example', parent: null } },
  ],
  ['a frame inside our page', ['a', 1], { senderFrame: { ...ownFrame, parent: ownFrame } }],
  ['a page that is gone', ['a', 1], { senderFrame: null }],
  ['a window without a role', ['a', 1], { sender: {} }],
  ['a window that it is not for', ['a', 1], { sender: popUp.webContents }],
  ['arguments of another form', ['a', '1'], {}],
  ['too few arguments', ['a'], {}],
])('%s doesn’t reach the handler', async (_, args, sender) => {
  expect(await ask('openFile', args, sender)).toEqual({ error: expect.any(String) as string })
  expect(opened).toEqual([])
})

test('arguments at the end may be missing where the contract says so', async () => {
  const got: unknown[] = []
  const args = [z.number(), z.string().optional(), z.number().optional()] as const
  handle('updateNotificationCount', { from: ['main'], args: [...args] }, (given) => void got.push(given))
  await ask('updateNotificationCount', [3])
  expect(got).toEqual([[3]])
})
