// Downloads: Chromium puts each file into a folder of its own choice, and from there it goes where the program wants it.
import type { DownloadItem as ElectronItem } from 'electron'
import { EventEmitter } from 'node:events'
import { copyFileSync, mkdirSync, renameSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { browser } from '#electron-local/chromium/process.ts'
import type { Events } from '#electron-local/chromium/protocol.ts'
import { session } from '#electron-local/session.ts'

type Members = 'cancel' | 'getFilename' | 'getSavePath' | 'getTotalBytes' | 'getURL' | 'setSavePath'
type Begun = Events['Browser.downloadWillBegin'][0]
type Outcome = 'completed' | 'cancelled' | 'interrupted'

class DownloadItem extends EventEmitter implements Pick<ElectronItem, Members> {
  readonly #begun: Begun
  readonly #totalBytes: number
  #savePath = ''

  constructor(begun: Begun, totalBytes: number) {
    super()
    this.#begun = begun
    this.#totalBytes = totalBytes
  }

  getFilename(): string {
    return this.#begun.suggestedFilename
  }

  getURL(): string {
    return this.#begun.url
  }

  getTotalBytes(): number {
    return this.#totalBytes
  }

  getSavePath(): string {
    return this.#savePath
  }

  setSavePath(path: string): void {
    this.#savePath = path
  }

  cancel(): void {
    browser().session.tell('Browser.cancelDownload', { guid: this.#begun.guid })
    this.finish('cancelled', '')
  }

  /** @param file is where Chromium left the content */
  finish(outcome: Outcome, file: string): void {
    if (outcome === 'completed') {
      try {
        mkdirSync(dirname(this.#savePath), { recursive: true })
        move(file, this.#savePath)
      } catch {
        outcome = 'interrupted'
      }
    }
    this.emit('done', {}, outcome)
  }
}

export function watchDownloads(folder: string): void {
  const begun = new Map<string, Begun>()
  const items = new Map<string, DownloadItem>()
  // The folder holds what an earlier run didn't finish.
  rmSync(folder, { recursive: true, force: true })
  const chromium = browser().session
  chromium.on('Browser.downloadWillBegin', (download) => begun.set(download.guid, download))
  chromium.on('Browser.downloadProgress', ({ guid, totalBytes, state }) => {
    const beginning = begun.get(guid)
    // Only the first progress tells the size, which the program wants to know at once.
    if (beginning && !items.has(guid)) {
      const item = new DownloadItem(beginning, totalBytes)
      items.set(guid, item)
      // The program may cancel the download at once.
      item.once('done', () => begun.delete(guid))
      session.defaultSession.emit('will-download', {}, item)
    }
    if (state === 'inProgress') return
    const file = join(folder, guid)
    if (begun.has(guid)) items.get(guid)?.finish(state === 'completed' ? 'completed' : 'interrupted', file)
    items.delete(guid)
    rmSync(file, { force: true })
  })
  chromium.tell('Browser.setDownloadBehavior', {
    behavior: 'allowAndName',
    downloadPath: folder,
    eventsEnabled: true,
  })
}

/** Moves a file, also from one disk to another. */
function move(from: string, to: string): void {
  try {
    renameSync(from, to)
  } catch {
    copyFileSync(from, to)
  }
}
