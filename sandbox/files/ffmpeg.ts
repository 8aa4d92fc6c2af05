// The project's FFmpeg, as a program that reads one thing and writes another.
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const run = promisify(execFile)
const LONGEST_MS = 30_000

/** The path of FFmpeg. Its package is loaded only here: it throws on a platform for which it has no program. */
export const findFfmpeg = async (): Promise<string> => (await import('@ffmpeg-installer/ffmpeg')).default.path

/** @param options are separated by spaces; the input is `pipe:0`, the output `pipe:1` */
export async function convert(input: Uint8Array, options: string): Promise<Buffer> {
  const converting = run(
    await findFfmpeg(),
    `-loglevel error -protocol_whitelist pipe ${options}`.split(' '),
    {
      encoding: 'buffer',
      maxBuffer: Infinity,
      timeout: LONGEST_MS,
    },
  )
  // FFmpeg may stop reading because it has all that it needs. If it has failed, its exit code says so.
  converting.child.stdin?.on('error', () => undefined).end(input)
  return (await converting).stdout
}
