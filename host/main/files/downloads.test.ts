// Downloads that run at the same time, or fail: what the journeys can't time.
import { EventEmitter } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { setupDownloads } from '#host/main/files/downloads.ts'
import { state } from '#host/main/state.ts'

const { defaultSession } = await vi.hoisted(async () => {
  const { EventEmitter: Emitter } = await import('node:events')
  return { defaultSession: new Emitter() }
})
vi.mock('electron', () => ({ app: { isPackaged: true }, protocol: {}, session: { defaultSession } }))

test('two files of one name that come at once don’t overwrite each other, and half a file is none', () => {
  const folder = mkdtempSync(join(tmpdir(), 'downloads-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const send = vi.fn()
  const mainWindow = { isDestroyed: () => false, webContents: { send } }
  Object.assign(state, { chatDownloadFolderPath: folder, mainWindow })
  setupDownloads()

  const download = () => {
    const item = Object.assign(new EventEmitter(), {
      getURL: () => 'blob:x',
      getFilename: () => 'photo.jpg',
      getTotalBytes: () => 0,
      setSavePath: vi.fn((_path: string) => undefined),
    })
    defaultSession.emit('will-download', {}, item)
    return item
  }
  const [first, second] = [download(), download()]
  const places = [first, second].flatMap(({ setSavePath }) => setSavePath.mock.calls.flat())
  expect(places).toEqual([join(folder, 'photo.jpg'), join(folder, 'photo (1).jpg')])

  first.emit('done', {}, 'interrupted')
  second.emit('done', {}, 'completed')
  expect(send.mock.calls).toEqual(
    ['', places[1]].map((localPath) => ['onFileReady', { filename: 'photo.jpg', localPath }]),
  )
})
