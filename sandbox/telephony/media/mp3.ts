// MP3, written by the project's FFmpeg.
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const run = promisify(execFile)
/** At a constant bit rate a player knows the length without a header, which can't be written to a pipe. */
const ARGUMENTS = '-loglevel error -f wav -i pipe:0 -ar 22050 -b:a 32k -f mp3 pipe:1'.split(' ')

export async function toMp3(wav: Buffer): Promise<Buffer> {
  // It throws while loading on a platform for which it has no program.
  const { default: ffmpeg } = await import('@ffmpeg-installer/ffmpeg')
  const encoding = run(ffmpeg.path, ARGUMENTS, { encoding: 'buffer', maxBuffer: Infinity })
  // Why it stopped reading is in its exit code.
  encoding.child.stdin?.on('error', () => undefined).end(wav)
  return (await encoding).stdout
}
