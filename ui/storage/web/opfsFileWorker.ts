// Writes the browser edition's database file. The new content goes to a second file, which then takes the place of the
// first: whenever the page ends, one complete file is there.
import type { FileReply, FileRequest } from '#ui/storage/web/fileMessages.ts'

const TRIES = 3
const RETRY_MS = 1000

interface AccessHandle {
  getSize(): number
  read(buffer: Uint8Array, options: { at: number }): number
  write(buffer: Uint8Array, options: { at: number }): number
  truncate(size: number): void
  flush(): void
  close(): void
}

/** The members of a file handle that only workers have, or that the compiler's library doesn't know. */
interface FileHandle extends FileSystemFileHandle {
  createSyncAccessHandle(): Promise<AccessHandle>
  /** Gives the file another name, and takes the place of a file that has it. */
  move(name: string): Promise<void>
}

const reply = (message: FileReply) => postMessage(message)
const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

const actions: Record<FileRequest['action'], (request: FileRequest) => Promise<FileReply>> = {
  async write({ filename, updatedBuffer = new Uint8Array() }) {
    await writeFile(filename, updatedBuffer)
    return {
      success: true,
      result: `File '${filename}' written successfully (${updatedBuffer.length} bytes)`,
    }
  },
  async read({ filename }) {
    try {
      const { size, content } = await readFile(filename)
      return { success: true, result: `Content of '${filename}' (${size} bytes): ${content}` }
    } catch (error) {
      return { success: true, result: `Error reading '${filename}': ${messageOf(error)}` }
    }
  },
  async list() {
    const root = await navigator.storage.getDirectory()
    const names: string[] = []
    for await (const entry of root.values()) if (entry.kind === 'file') names.push(entry.name)
    return { success: true, result: names.length > 0 ? `Files: ${names.join(', ')}` : 'No files found' }
  },
  async delete({ filename }) {
    await (await navigator.storage.getDirectory()).removeEntry(filename)
    return { success: true, message: 'Database deleted' }
  },
}

async function answer(request: FileRequest): Promise<FileReply> {
  if (!Object.hasOwn(actions, request.action)) return { success: true, result: 'Unknown action' }
  return actions[request.action](request)
}

/** One after another: replies come in the order of the requests, and a deleted file isn't written again. */
let turn = Promise.resolve()
addEventListener('message', ({ data }: MessageEvent<FileRequest>) => {
  turn = turn.then(() =>
    answer(data).then(reply, (error: unknown) => reply({ success: false, error: messageOf(error) })),
  )
})

async function fileHandle(name: string, options?: FileSystemGetFileOptions): Promise<FileHandle> {
  return (await (await navigator.storage.getDirectory()).getFileHandle(name, options)) as FileHandle
}

async function writeFile(filename: string, content: Uint8Array): Promise<void> {
  const file = await fileHandle(`${filename}.new`, { create: true })
  for (let tries = 1; ; tries++)
    try {
      const access = await file.createSyncAccessHandle()
      try {
        access.truncate(0)
        if (access.write(content, { at: 0 }) < content.length)
          throw new Error('There is no room for the file')
        access.flush()
      } finally {
        access.close()
      }
      await file.move(filename)
      return
    } catch (error) {
      if (tries === TRIES) {
        console.error('Max retries executed')
        throw error
      }
      console.warn(`AccessHandle error, retrying in ${RETRY_MS}ms`, error)
      await new Promise((resolve) => setTimeout(resolve, RETRY_MS))
    }
}

async function readFile(filename: string): Promise<{ size: number; content: string }> {
  const access = await (await fileHandle(filename)).createSyncAccessHandle()
  try {
    const bytes = new Uint8Array(access.getSize())
    access.read(bytes, { at: 0 })
    return { size: bytes.length, content: new TextDecoder().decode(bytes) }
  } finally {
    access.close()
  }
}
