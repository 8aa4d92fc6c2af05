// Saves what the pages download: files of chats where the pages find them again, recordings of meetings where the user
// keeps those. No download ever replaces another file.
import { session, shell, type DownloadItem } from 'electron'
import { existsSync, mkdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import * as z from 'zod'
import { handle } from '#host/main/requests.ts'
import { state } from '#host/main/state.ts'
import { pushToMain } from '#host/main/windows/windows.ts'
import { log } from '#host/services/log/log.ts'
import type { MeetingRecordingInfo } from '#host/types/data.ts'
import { dedupeFilePath, safeFileName } from '#host/main/files/fileNames.ts'

type Recording = MeetingRecordingInfo['properties'] & { onEnd: (isSaved: boolean) => void }

/** Recordings whose download was asked for, by their address. */
const recordings = new Map<string, Recording>()
/** The paths of the files that running downloads will become; nothing lies there yet. */
const promised = new Set<string>()

export const getMeetingRecordingsFolderPath = (): string =>
  join(state.downloadsFolderPath, 'meeting-recordings')

export function setupDownloads(): void {
  const recordingInfo = z.object({
    url: z.string(),
    properties: z.object({ filename: z.string().min(1), destinationFolder: z.string().optional() }),
  })
  handle(
    'downloadScreenRecording',
    { from: ['main'], args: [recordingInfo] },
    ([{ url, properties }], sender) => {
      const { promise, resolve: onEnd } = Promise.withResolvers<boolean>()
      recordings.set(url, { ...properties, onEnd })
      sender.downloadURL(url)
      return promise
    },
  )
  session.defaultSession.on('will-download', (_event, item) => {
    const recording = recordings.get(item.getURL())
    recordings.delete(item.getURL())
    try {
      if (recording) saveRecording(item, recording)
      else saveChatFile(item)
    } catch (error) {
      log.error('A download cannot be saved:', error)
      item.cancel()
      if (recording) recording.onEnd(false)
      else tellReady(item.getFilename(), '')
    }
  })
}

function saveRecording(item: DownloadItem, recording: Recording): void {
  // The file's name has the organiser's name in it, as that person wrote it.
  const name = safeFileName(recording.filename)
  save(item, recording.destinationFolder || getMeetingRecordingsFolderPath(), name, (path) => {
    if (path) shell.showItemInFolder(path)
    recording.onEnd(path !== '')
  })
}

function saveChatFile(item: DownloadItem): void {
  const filename = item.getFilename()
  const name = safeFileName(filename)
  const folder = state.chatDownloadFolderPath
  const existing = join(folder, name)
  // Of a download of unknown length the total is 0.
  const size = item.getTotalBytes()
  if (size > 0 && statSync(existing, { throwIfNoEntry: false })?.size === size) {
    item.cancel()
    tellReady(filename, existing)
    return
  }
  save(item, folder, name, (path) => tellReady(filename, path))
}

/**
 * Tells the page that a download has ended, also one that could not be saved: whoever reads the file would go on
 * waiting.
 */
const tellReady = (filename: string, localPath: string) => pushToMain('onFileReady', { filename, localPath })

/** @param onEnd gets an empty path when the file could not be saved */
function save(item: DownloadItem, folder: string, name: string, onEnd: (path: string) => void): void {
  mkdirSync(folder, { recursive: true })
  const path = dedupeFilePath(join(folder, name), (place) => promised.has(place) || existsSync(place))
  promised.add(path)
  item.setSavePath(path)
  item.once('done', (_event, outcome) => {
    promised.delete(path)
    onEnd(outcome === 'completed' ? path : '')
  })
}
