// The browser edition's database file, as the page reads it and has it written.
import { changesFileOf, lockOf, unpack, withChanges, type FileChanges } from '#ui/storage/web/fileChanges.ts'
import type { FileReply, FileRequest } from '#ui/storage/web/fileMessages.ts'

export async function hasFileSystem(): Promise<boolean> {
  try {
    await navigator.storage.getDirectory()
    return true
  } catch {
    return false
  }
}

export class DatabaseFile {
  readonly #name: string

  constructor(name: string) {
    this.#name = name
  }

  /** Nothing when there is no such file yet. A write that was interrupted counts as made. */
  read(): Promise<Uint8Array<ArrayBuffer> | undefined> {
    return navigator.locks.request(lockOf(this.#name), { mode: 'shared' }, async () => {
      const content = await bytesOf(this.#name)
      const changes = content && (await bytesOf(changesFileOf(this.#name)))
      const interrupted = changes?.length ? await unpack(changes) : undefined
      return content && interrupted ? withChanges(content, interrupted) : content
    })
  }

  /** Resolves when the file is on the disk. The content is given away. */
  write(content: Uint8Array<ArrayBuffer>): Promise<undefined> {
    return ask({ action: 'write', filename: this.#name, updatedBuffer: content }, [content.buffer])
  }

  /** The same for changes of the file that has the mark. They are given away, too. */
  change(changes: FileChanges, basis: number): Promise<undefined> {
    const memory = new Set(changes.changes.map(({ bytes }) => bytes.buffer))
    return ask({ action: 'change', filename: this.#name, changes, basis }, [...memory])
  }

  /** Takes the place of a file that was set aside earlier. */
  async setAside(): Promise<void> {
    const content = await this.read()
    if (!content) return
    await new DatabaseFile(`${this.#name}.damaged`).write(content)
    await this.delete()
  }

  delete(): Promise<undefined> {
    return ask({ action: 'delete', filename: this.#name })
  }
}

/** Any trouble but that there is no such file is no reason to start a new one over it. */
async function bytesOf(name: string): Promise<Uint8Array<ArrayBuffer> | undefined> {
  const root = await navigator.storage.getDirectory()
  try {
    const file = await (await root.getFileHandle(name)).getFile()
    return new Uint8Array(await file.arrayBuffer())
  } catch (error) {
    if (error instanceof DOMException && error.name === 'NotFoundError') return undefined
    throw error
  }
}

let worker: Worker | undefined
/** Those who wait for a reply: replies come in the order of the requests. */
const waiting: PromiseWithResolvers<undefined>[] = []

function ask(request: FileRequest, transfer: Transferable[] = []): Promise<undefined> {
  worker ??= createWorker()
  const answer = Promise.withResolvers<undefined>()
  waiting.push(answer)
  worker.postMessage(request, transfer)
  return answer.promise
}

function createWorker(): Worker {
  const created = new Worker(new URL('./opfsFileWorker.ts', import.meta.url), { type: 'module' })
  created.addEventListener('message', ({ data }: MessageEvent<FileReply>) => {
    if (data.success) waiting.shift()?.resolve(undefined)
    else waiting.shift()?.reject(new Error(data.error))
  })
  created.addEventListener('error', ({ message }) => {
    worker = undefined
    for (const { reject } of waiting.splice(0)) reject(new Error(`The file worker has failed: ${message}`))
  })
  return created
}
