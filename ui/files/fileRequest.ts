// One request to the PBX's file service. Only XMLHttpRequest tells how far an upload has got.
import { ErrorCode, TransferFailure } from '#ui/files/transferFailure.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { hasFewFrames, MOST_BYTES } from '#ui/foundation/pictures/strangersPicture.ts'
import { buildWebUrl } from '#ui/foundation/signIn/hosts.ts'
import { getApiTokenHash } from '#ui/session/identity/deviceIdentity.ts'
import { store } from '#ui/state/store.ts'

export interface FileRequest {
  path: string
  /** Makes it an upload. */
  body?: Blob
  contentType?: string
  /** A larger answer is broken off: the sender's word for the size of a file may be wrong. */
  mostBytes?: number
  /** In place of the user's own: another service of the PBX has a token of its own. */
  authorization?: string
  signal?: AbortSignal
  /** From 0 to 100, while the size is known. */
  onProgress?: (percent: number) => void
}

async function ownAuthorization(): Promise<string> {
  const { getters } = store
  const token = getters['socket/getDecodedUserToken']
  if (token) return `Bearer ${token}`
  if (getters['socket/getDecodedApiToken']) return `PELMO-AUTH ${await getApiTokenHash()}`
  const credentials = `${getters['socket/getDecodedUserEmail']}:${getters['socket/getDecodedUserPassword']}`
  return `BASIC ${btoa(String.fromCharCode(...new TextEncoder().encode(credentials)))}`
}

/** Resolves with the answer's bytes; rejects with a `TransferFailure`. */
export async function requestFile({
  path,
  body,
  contentType,
  mostBytes = Infinity,
  authorization,
  signal,
  onProgress,
}: FileRequest): Promise<Blob> {
  const address = buildWebUrl(store.state.socket.serverIp, path)
  const headers = {
    Authorization: authorization ?? (await ownAuthorization()),
    ...(contentType && { 'Content-Type': contentType }),
    ...desktopAPI?.desktopRequestHeaders,
  }
  if (signal?.aborted) throw new TransferFailure(ErrorCode.ABORTED)

  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest()
    request.open(body ? 'POST' : 'GET', address)
    // The browser puts it together off the page's thread.
    request.responseType = 'blob'
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
    const moving = body ? request.upload : request
    moving.addEventListener('progress', (event) => {
      const { lengthComputable, loaded, total } = event as ProgressEvent
      if (Math.max(loaded, total) > mostBytes) {
        reject(new TransferFailure(ErrorCode.TOO_LARGE))
        request.abort()
      }
      if (lengthComputable) onProgress?.((loaded * 100) / total)
    })
    request.addEventListener('load', () => {
      const bytes = request.response as Blob | null
      const refuse = (cause?: string) => reject(new TransferFailure(request.status, cause))
      if (request.status === 200 && bytes) resolve(bytes)
      else if (bytes) bytes.text().then(refuse, () => refuse())
      else refuse()
    })
    request.addEventListener('error', () => reject(new TransferFailure(ErrorCode.CONNECTION_ERROR)))
    request.addEventListener('abort', () => reject(new TransferFailure(ErrorCode.ABORTED)))
    signal?.addEventListener('abort', () => request.abort())
    request.send(body)
  })
}

/** For a picture that nobody has asked for: it shows by itself. */
export async function requestPicture(request: Omit<FileRequest, 'mostBytes'>): Promise<Blob> {
  const picture = await requestFile({ ...request, mostBytes: MOST_BYTES })
  if (!(await hasFewFrames(picture))) throw new TransferFailure(ErrorCode.TOO_LARGE)
  return picture
}
