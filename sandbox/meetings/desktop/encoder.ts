// Makes video frames of pictures that come now and then. No frame needs an earlier one, so whoever begins to look only
// needs the last.
import { spawn, type ChildProcessByStdio } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import { findFfmpeg } from '#sandbox/files/ffmpeg.ts'
import { frameAt, IVF_HEADER } from '#sandbox/meetings/rooms/ivf.ts'
import { SCREEN } from './measures.ts'

const INPUT = `-loglevel error -f rawvideo -pix_fmt yuv420p -video_size ${SCREEN.width}x${SCREEN.height}`
const WITHOUT_WAITING = '-probesize 32 -analyzeduration 0 -framerate 10 -i pipe:0 -vsync 0 -lag-in-frames 0'
const OUTPUT =
  '-c:v libvpx -deadline realtime -cpu-used 8 -threads 1 -g 0 -b:v 8M -f ivf -flush_packets 1 pipe:1'
const ARGUMENTS = `${INPUT} ${WITHOUT_WAITING} ${OUTPUT}`.split(' ')

export class Encoder {
  readonly #program: ChildProcessByStdio<Writable, Readable, null>
  #waiting = Buffer.alloc(0)
  #at = IVF_HEADER

  static async start(take: (frame: Buffer) => void): Promise<Encoder> {
    return new Encoder(await findFfmpeg(), take)
  }

  private constructor(path: string, take: (frame: Buffer) => void) {
    this.#program = spawn(path, ARGUMENTS, { stdio: ['pipe', 'pipe', 'ignore'] })
    // A picture that comes while the encoder ends is lost.
    this.#program.stdin.on('error', () => undefined)
    this.#program.on('error', () => undefined)
    this.#program.stdout.on('data', (bytes: Buffer) => {
      this.#waiting = Buffer.concat([this.#waiting, bytes])
      for (let frame = this.#next(); frame; frame = this.#next()) take(frame)
    })
  }

  encode(picture: Buffer): void {
    this.#program.stdin.write(picture)
  }

  stop(): void {
    this.#program.kill('SIGKILL')
  }

  #next(): Buffer | undefined {
    const next = frameAt(this.#waiting, this.#at)
    if (!next) return undefined
    this.#waiting = this.#waiting.subarray(next.end)
    this.#at = 0
    return next.frame
  }
}
