// Reads the synchronisation's file off the page's thread. It is given the file, and answers each message with a slice.
import { readSyncFile, type SyncSlice } from '#ui/chat/engine/sync/syncFile.ts'

export type SliceRequest = { zip: ArrayBuffer; userId: string } | 'next'
/** No slice after the last. */
export type SliceAnswer = { slice: SyncSlice | undefined } | { failure: string }

let slices: ReturnType<typeof readSyncFile> | undefined

addEventListener('message', ({ data }: MessageEvent<SliceRequest>) => {
  let answer: SliceAnswer
  try {
    if (data !== 'next') slices = readSyncFile(new Uint8Array(data.zip), data.userId)
    answer = { slice: slices?.next().value }
  } catch (error) {
    // The message of a syntax error quotes what was being read.
    answer = { failure: error instanceof SyntaxError ? error.name : String(error) }
  }
  postMessage(answer)
})
