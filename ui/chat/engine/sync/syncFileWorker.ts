// Reads the synchronisation's file off the page's thread. It is given the file, and answers each message with a slice.
import { readSyncFile, type SyncSlice } from '#ui/chat/engine/sync/syncFile.ts'

export type SliceRequest = { zip: Blob; userId: string } | 'next'
/** There is no slice after the last one. */
export type SliceAnswer = { slice: SyncSlice | undefined } | { failure: string }

let slices: ReturnType<typeof readSyncFile> | undefined

async function answerTo(request: SliceRequest): Promise<SliceAnswer> {
  try {
    if (request !== 'next')
      slices = readSyncFile(new Uint8Array(await request.zip.arrayBuffer()), request.userId)
    return { slice: slices?.next().value }
  } catch (error) {
    // The message of a syntax error would quote the chats that were being read.
    return { failure: error instanceof SyntaxError ? error.name : String(error) }
  }
}

addEventListener('message', ({ data }: MessageEvent<SliceRequest>) => {
  void answerTo(data).then((answer) => {
    const slice = 'slice' in answer ? answer.slice : undefined
    postMessage(answer, { transfer: slice && 'messages' in slice ? [slice.messages.buffer] : [] })
  })
})
