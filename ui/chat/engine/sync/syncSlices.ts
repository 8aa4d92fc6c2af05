// The page's end of the worker that reads the synchronisation's file.
import type { SyncRecords } from '#ui/chat/engine/sync/syncFile.ts'
import type { SliceAnswer, SliceRequest } from '#ui/chat/engine/sync/syncFileWorker.ts'

/** One slice at a time, so that each is a task of its own. */
export async function* syncSlices(zip: ArrayBuffer, userId: string): AsyncGenerator<Partial<SyncRecords>> {
  const worker = new Worker(new URL('./syncFileWorker.ts', import.meta.url), { type: 'module' })
  const ask = (request: SliceRequest, transfer: Transferable[] = []) =>
    new Promise<SliceAnswer>((resolve) => {
      worker.onmessage = ({ data }: MessageEvent<SliceAnswer>) => resolve(data)
      worker.onerror = () => resolve({ failure: 'The reader of the file does not start' })
      worker.postMessage(request, transfer)
    })
  try {
    for (let answer = await ask({ zip, userId }, [zip]); ; answer = await ask('next')) {
      if ('failure' in answer) throw new Error(answer.failure)
      if (!answer.slice) return
      yield answer.slice
    }
  } finally {
    worker.terminate()
  }
}
