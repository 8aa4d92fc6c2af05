// The page's one client of the PBX's file service. Whatever fails here fails with a `TransferFailure`.
import mime from 'mime/lite'
import { shallowReactive } from 'vue'
import { requestFile, requestPicture } from '#ui/files/fileRequest.ts'
import { FSS_FILE_PATH, FSSUploadEndpoints, type StoredFile } from '#ui/files/fileService.wire.ts'
import {
  bytesOf,
  getThumbnail,
  getThumbnailDimensions,
  read,
  readAsDataUrl,
  toBase64,
  type LocalFile,
} from '#ui/files/localFiles.ts'
import { readAnswer } from '#ui/files/records/fileRecord.ts'
import { onEnd } from '#ui/foundation/endings.ts'

/** A transfer that is running. A view that is built anew finds it here and goes on showing it. */
export type FileTransfer = {
  /** The id of its message, attachment or icon. */
  readonly msg_id: string
  /** From 0 to 100; reactive. */
  progress: number
  readonly abort: () => void
} & ({ kind: 'upload'; result: Promise<string> } | { kind: 'download'; result: Promise<Blob> })

type OnProgress = (percent: number, messageId: string) => void
type Work<Result> = (signal: AbortSignal, report: (percent: number) => void) => Promise<Result>

const pending = shallowReactive<FileTransfer[]>([])

/** The running transfer for a message, attachment or icon, by its id; reactive. */
export const transferOf = (id: string): FileTransfer | undefined =>
  pending.find(({ msg_id }) => msg_id === id)

function unlist(transfer: FileTransfer | undefined): void {
  const at = transfer ? pending.indexOf(transfer) : -1
  if (at >= 0) pending.splice(at, 1)
}

/** Lists the transfer from this moment on, so that it can be cancelled before its request is out. */
function run<Result>(kind: FileTransfer['kind'], id: string, work: Work<Result>, onProgress?: OnProgress) {
  const stop = new AbortController()
  const report = (percent: number) => {
    transfer.progress = percent
    onProgress?.(percent, id)
  }
  const result = work(stop.signal, report).finally(() => unlist(transfer))
  const transfer = shallowReactive({
    msg_id: id,
    kind,
    progress: 0,
    result,
    abort: () => stop.abort(),
  }) as FileTransfer
  pending.push(transfer)
  return result
}

const uploading =
  (file: LocalFile, path: string, contentType?: string): Work<string> =>
  async (signal, report) => {
    // The last byte isn't the end: the service has to answer.
    const onProgress = (percent: number) => report(Math.min(percent, 99))
    const answer = await requestFile({ path, body: await bytesOf(file), contentType, signal, onProgress })
    report(100)
    return readAnswer(await answer.text())
  }

/** Ids are the sender's words, so none may add to the address. */
const pathOf = (id?: string | null) => `${FSS_FILE_PATH}?id=${encodeURIComponent(id ?? '')}`

export const FileSharingModule = {
  read,
  readThumbnail: readAsDataUrl,
  getThumbnail,
  getThumbnailDimensions,

  download(
    file: Pick<StoredFile, 'id' | 'name'>,
    messageId: string,
    progressHandler?: OnProgress,
  ): Promise<Blob> {
    const type = mime.getType(file.name) ?? 'application/octet-stream'
    const work: Work<Blob> = async (signal, onProgress) =>
      new Blob([await requestFile({ path: pathOf(file.id), signal, onProgress })], { type })
    return run('download', messageId, work, progressHandler)
  },

  /** Resolves with the stored file's record as JSON text. */
  upload(file: LocalFile, messageId: string, progressHandler?: OnProgress): Promise<string> {
    const path = `/fss/${FSSUploadEndpoints.FILE}?name=${encodeURIComponent(file.name)}`
    return run('upload', messageId, uploading(file, path), progressHandler)
  },

  /** `file.type` is the picture's MIME type. */
  uploadGroupIcon(file: LocalFile, fileUid: string, sessionId: string): Promise<string> {
    const path = `/fss/${FSSUploadEndpoints.GROUP_ICON}?session_id=${encodeURIComponent(sessionId)}`
    return run('upload', fileUid, uploading(file, path, file.type))
  },

  /** `src` is Base64. A `timestamp` gets a picture that keeps its id, a group's icon, past the caches. */
  async downloadThumbnail(
    file: Partial<Pick<StoredFile, 'id' | 'thumbnail'>>,
    downloadOriginal = false,
    timestamp?: string | number,
  ): Promise<{ src: string }> {
    const fresh = timestamp === undefined ? '' : `&timestamp=${encodeURIComponent(timestamp)}`
    const path = pathOf(downloadOriginal ? file.id : file.thumbnail) + fresh
    return { src: await toBase64(await requestPicture({ path })) }
  },

  /** The zip archive as it comes: it is unpacked off the page's thread. */
  downloadSyncFile: (file: { id: string }): Promise<Blob> => requestFile({ path: pathOf(file.id) }),

  /** All running transfers; reactive. */
  getPendingTransfers: (): readonly FileTransfer[] => pending,

  cancel(msgId: string): void {
    transferOf(msgId)?.abort()
  },

  removePendingTransfer(msgId: string): void {
    unlist(transferOf(msgId))
  },

  cancelAllPendingTransfers(): void {
    for (const transfer of pending.splice(0)) transfer.abort()
  },
}

onEnd('user', () => FileSharingModule.cancelAllPendingTransfers())
