// What the chat engine takes from its browser, on Node: real TLS to the sandbox, and the reader of the
// synchronisation's file on this thread.
import type { ClientRequest } from 'node:http'
import { request as httpsRequest } from 'node:https'
import { vi } from 'vitest'
import { WebSocket } from 'ws'
import type { Sandbox } from '#sandbox/types.ts'
import { readSyncFile } from '#ui/chat/engine/sync/syncFile.ts'
import type { SliceRequest } from '#ui/chat/engine/sync/syncFileWorker.ts'

class SyncWorker {
  onmessage: ((event: { data: unknown }) => void) | undefined
  #slices: ReturnType<typeof readSyncFile> | undefined

  async postMessage(request: SliceRequest): Promise<void> {
    try {
      if (request !== 'next')
        this.#slices = readSyncFile(new Uint8Array(await request.zip.arrayBuffer()), request.userId)
      this.onmessage?.({ data: { slice: this.#slices?.next().value } })
    } catch (error) {
      this.onmessage?.({ data: { failure: String(error) } })
    }
  }

  terminate(): void {
    this.#slices = undefined
  }
}

const progress = (loaded: number, total: number) =>
  Object.assign(new Event('progress'), { lengthComputable: true, loaded, total })

export function stubBrowserParts({ port, certificate: ca }: Sandbox): void {
  class Socket extends WebSocket {
    constructor(address: string) {
      super(`wss://127.0.0.1:${port}${new URL(address).pathname}`, { ca })
    }
  }

  class Request extends EventTarget {
    readonly upload = new EventTarget()
    status = 0
    response = new Blob()
    #request: ClientRequest | undefined

    open(method: string, address: string): void {
      const { pathname, search } = new URL(address)
      this.#request = httpsRequest(
        { host: '127.0.0.1', port, ca, method, path: pathname + search },
        (answer) => {
          const chunks: Buffer[] = []
          let loaded = 0
          answer.on('data', (chunk: Buffer) => {
            chunks.push(chunk)
            loaded += chunk.length
            this.dispatchEvent(progress(loaded, Number(answer.headers['content-length'])))
          })
          answer.on('end', () => {
            this.status = answer.statusCode ?? 0
            this.response = new Blob([Uint8Array.from(Buffer.concat(chunks))])
            this.dispatchEvent(new Event('load'))
          })
        },
      ).on('error', () => this.dispatchEvent(new Event('error')))
    }

    setRequestHeader(name: string, value: string): void {
      this.#request?.setHeader(name, value)
    }

    async send(body?: Blob): Promise<void> {
      const bytes = Buffer.from((await body?.arrayBuffer()) ?? new ArrayBuffer(0))
      this.#request?.end(bytes, () => this.upload.dispatchEvent(progress(bytes.length, bytes.length)))
    }

    getAllResponseHeaders = () => ''

    abort(): void {
      this.dispatchEvent(new Event('abort'))
      this.#request?.destroy()
    }
  }

  vi.stubGlobal('WebSocket', Socket)
  vi.stubGlobal('XMLHttpRequest', Request)
  vi.stubGlobal('Worker', SyncWorker)
}
