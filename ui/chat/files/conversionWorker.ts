// The browser edition's FFmpeg. Every request gets one answer.
import wasmUrl from '@ffmpeg/core/wasm?url'
import { convertRecording, disconnect } from '#host/types/conversion.ts'
import type { ConversionAnswer, ConversionRequest } from '#ui/chat/files/audioConverter.ts'

disconnect()

/**
 * Compiles FFmpeg while it loads. That needs a web server that names the type of such files; without one it is loaded
 * first.
 */
const load = () =>
  WebAssembly.compileStreaming(fetch(wasmUrl)).catch(async () =>
    WebAssembly.compile(await (await fetch(wasmUrl)).arrayBuffer()),
  )
let loading = load()

async function convert({ id, fileData, fileType: type }: ConversionRequest): Promise<ConversionAnswer> {
  try {
    const { data } = await convertRecording(await loading.catch(() => (loading = load())), fileData, type)
    return { id, success: true, outputFile: { name: `output.${type.slice(-3)}`, data, type } }
  } catch (error) {
    return { id, success: false, error: String(error) }
  }
}

addEventListener('message', ({ data }: MessageEvent<ConversionRequest>) => {
  void convert(data).then((answer) => postMessage(answer))
})
