// Converts a recording with FFmpeg as WebAssembly, in a process of the host's and in a worker of the browser edition.
import createCore from '@ffmpeg/core'
import type { OutputType } from '#host/types/data.ts'

export interface Conversion {
  data: Uint8Array<ArrayBuffer>
  /** What FFmpeg said. */
  log: string
}

const outputs: Record<OutputType, { format: string; codec: string }> = {
  'audio/ogg': { format: 'ogg', codec: '-acodec libopus -ar 48000 -ac 1' },
  'audio/wav': { format: 'wav', codec: '-acodec pcm_s16le' },
}

/** What received audio may be. FFmpeg would also take playlists, which name other files to open. */
const INPUT_FORMATS = 'matroska,webm,mov,mp4,m4a,ogg,wav,mp3,aac,flac,amr'

/**
 * Takes away the global that FFmpeg's build has for sockets. What is left of the world to FFmpeg is its memory, which
 * also holds the files that it sees.
 */
export const disconnect = (): boolean => Reflect.deleteProperty(globalThis, 'WebSocket')

/** Converts a recording in a memory of its own: what a hostile one does to it ends with the conversion. */
export async function convertRecording(
  ffmpeg: WebAssembly.Module,
  recording: Uint8Array,
  type: OutputType,
): Promise<Conversion> {
  const core = await createCore({
    instantiateWasm(imports, receive) {
      const instance = new WebAssembly.Instance(ffmpeg, imports)
      receive(instance)
      return instance.exports
    },
  })
  const lines: string[] = []
  core.setLogger(({ message }) => lines.push(message))
  core.FS.writeFile('input', recording)
  const { format, codec } = outputs[type]
  const args = `-format_whitelist ${INPUT_FORMATS} -i input -vn ${codec} -f ${format} output`
  const exitCode = core.exec(...args.split(' '))
  const log = lines.join('\n')
  if (exitCode !== 0) throw new Error(`FFmpeg ended with ${exitCode}:\n${log}`)
  return { data: core.FS.readFile('output'), log }
}
