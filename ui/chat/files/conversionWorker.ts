// The browser edition's FFmpeg. Every request gets one answer.
import createCore from '@ffmpeg/core'
import wasmUrl from '@ffmpeg/core/wasm?url'
import type { ConversionAnswer, ConversionRequest } from '#ui/chat/files/audioConverter.ts'

const outputs = {
  'audio/ogg': { name: 'output.ogg', codec: ['-c:a', 'libopus', '-ar', '48000', '-ac', '1'] },
  'audio/wav': { name: 'output.wav', codec: ['-c:a', 'pcm_s16le'] },
}

// The library reads where its binary lies from the fragment of this address.
const load = () => createCore({ mainScriptUrlOrBlob: `#${btoa(JSON.stringify({ wasmURL: wasmUrl }))}` })
let loading = load()

async function convert({ id, fileData, fileType: type }: ConversionRequest): Promise<ConversionAnswer> {
  const { name, codec } = outputs[type]
  try {
    const core = await loading.catch(() => (loading = load()))
    core.FS.writeFile('input', fileData)
    const exitCode = core.exec('-i', 'input', '-vn', ...codec, name)
    core.reset()
    core.FS.unlink('input')
    if (exitCode !== 0) throw new Error(`FFmpeg ended with ${exitCode}`)
    const data = core.FS.readFile(name)
    core.FS.unlink(name)
    return { id, success: true, outputFile: { name, data, type } }
  } catch (error) {
    return { id, success: false, error: String(error) }
  }
}

addEventListener('message', ({ data }: MessageEvent<ConversionRequest>) => {
  void convert(data).then((answer) => postMessage(answer))
})
