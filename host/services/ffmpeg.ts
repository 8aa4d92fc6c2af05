// FFmpeg, in a process that the host starts for it: it reads what strangers have recorded.
import { readFile } from 'node:fs/promises'
import { convertRecording, disconnect } from '#host/types/conversion.ts'
import type { OutputType } from '#host/types/data.ts'

export interface ConversionRequest {
  recording: Uint8Array
  type: OutputType
}

export type ConversionAnswer = Awaited<ReturnType<typeof convertRecording>> | { error: string }

disconnect()
// FFmpeg's build is made for a browser's worker, and looks for the worker's address.
Object.assign(globalThis, { self: { location: { href: import.meta.url } } })

const loading = readFile(process.argv[2] ?? '').then((bytes) => WebAssembly.compile(bytes))

async function answer({ recording, type }: ConversionRequest): Promise<ConversionAnswer> {
  try {
    return await convertRecording(await loading, recording, type)
  } catch (error) {
    return { error: String(error) }
  }
}

process.parentPort.on('message', ({ data }: { data: ConversionRequest }) => {
  void answer(data).then((made) => process.parentPort.postMessage(made))
})
