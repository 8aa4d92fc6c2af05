// The worker that keeps the browser edition's database file: it answers the page's requests, one after another.
import { changesFileOf, lockOf } from '#ui/storage/web/fileChanges.ts'
import type { FileReply, FileRequest } from '#ui/storage/web/fileMessages.ts'
import { change, fileHandle, open, readAll, storedFile, write } from '#ui/storage/web/fileWriting.ts'

/**
 * This counts all attempts, the first included: with 3 there are two pauses of RETRY_MS, so a
 * write that keeps failing is reported after at least two seconds.
 */
const TRIES = 3
const RETRY_MS = 1000

const reply = (message: FileReply) => postMessage(message)
const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

const actions: Record<FileRequest['action'], (request: FileRequest) => Promise<FileReply>> = {
  async write({ filename, updatedBuffer = new Uint8Array() }) {
    // Web Locks are shared by all tabs and workers of the origin. The lock is held through the
    // retries in `writeFile`, so no other holder of the same lock gets in between two attempts.
    await navigator.locks.request(lockOf(filename), () => writeFile(filename, updatedBuffer))
    return {
      success: true,
      result: `File '${filename}' written successfully (${updatedBuffer.length} bytes)`,
    }
  },
  async change({ filename, changes = { size: 0, changes: [] }, basis = 0 }) {
    // Unlike a whole write, a change isn't retried here: its first error goes back to the page as
    // a failed reply.
    await navigator.locks.request(lockOf(filename), () => change(filename, changes, basis))
    return { success: true, result: `File '${filename}' changed` }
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
    await navigator.locks.request(lockOf(filename), async () => {
      const root = await navigator.storage.getDirectory()
      await root.removeEntry(filename)
      // `removeEntry` rejects for a name that doesn't exist, and not every database need have a
      // file of changes, so it is looked for first.
      if (await storedFile(changesFileOf(filename))) await root.removeEntry(changesFileOf(filename))
    })
    return { success: true, message: 'Database deleted' }
  },
}

async function answer(request: FileRequest): Promise<FileReply> {
  // A plain lookup would also find inherited names such as "toString"; only the object's own
  // actions may be called.
  if (!Object.hasOwn(actions, request.action)) return { success: true, result: 'Unknown action' }
  return actions[request.action](request)
}

/** Requests take turns: replies come in their order, and a deleted file isn't written again. */
let turn = Promise.resolve()
addEventListener('message', ({ data }: MessageEvent<FileRequest>) => {
  // An error becomes a reply too, so `turn` doesn't stay rejected and the requests behind it still
  // run.
  turn = turn.then(() =>
    answer(data).then(reply, (error: unknown) => reply({ success: false, error: messageOf(error) })),
  )
})

async function writeFile(filename: string, content: Uint8Array<ArrayBuffer>): Promise<void> {
  // The loop has no condition of its own: it ends with the return after a successful write, or
  // with the throw on the last try.
  for (let tries = 1; ; tries++)
    try {
      await write(filename, content)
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
  return open(await fileHandle(filename), (access) => {
    const bytes = readAll(access)
    // The size counts bytes, not characters: "é" in UTF-8 counts as 2.
    return { size: bytes.length, content: new TextDecoder().decode(bytes) }
  })
}
