// Films of simulated people: VP8 frames made beforehand (`scripts/drawFilms.ts`), sent for as long as somebody looks.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { VideoProfile } from '#ui/meetings/room.wire.ts'
import type { Producer, Source } from './producer.ts'

interface Film {
  /** In frames a second. */
  rate: number
  frames: Buffer[]
}

const CLOCK_RATE = 90_000
const MOST_BYTES_IN_PACKET = 1150
/** IVF: a header for the file, and one for each frame that begins with its length. */
const [FILE_HEADER, FRAME_HEADER] = [32, 12]

const films = new Map<string, Film>()

export function readFilm(name: string): Film {
  let film = films.get(name)
  if (!film) films.set(name, (film = parse(readFileSync(join(import.meta.dirname, 'films', `${name}.ivf`)))))
  return film
}

function parse(file: Buffer): Film {
  const frames: Buffer[] = []
  for (let at = FILE_HEADER; at < file.length;) {
    const start = at + FRAME_HEADER
    at = start + file.readUInt32LE(at)
    frames.push(file.subarray(start, at))
  }
  return { rate: file.readUInt32LE(16) / file.readUInt32LE(20), frames }
}

const isKeyFrame = (frame: Buffer | undefined) => ((frame?.[0] ?? 1) & 1) === 0

/** Sends whole frames of a producer that no client has. */
export class FrameSender {
  #sequenceNumber = 0
  #timestamp = 0

  send(producer: Producer, frame: Buffer, ms: number): void {
    this.#timestamp = (this.#timestamp + (ms * CLOCK_RATE) / 1000) >>> 0
    for (let at = 0; at < frame.length; at += MOST_BYTES_IN_PACKET) {
      this.#sequenceNumber = (this.#sequenceNumber + 1) & 0xffff
      const end = at + MOST_BYTES_IN_PACKET
      const header = { ssrc: 0, sequenceNumber: this.#sequenceNumber, timestamp: this.#timestamp }
      // The descriptor says whether a frame begins here.
      const payload = Buffer.concat([Buffer.of(at ? 0 : 0x10), frame.subarray(at, end)])
      producer.send({ ...header, marker: end >= frame.length }, payload, 'default')
    }
  }
}

export class FilmPlayer implements Source {
  readonly #film: Film
  readonly #producer: () => Producer
  readonly #sender = new FrameSender()
  #timer: NodeJS.Timeout | undefined
  #at = 0

  /** @param producer is made after its source */
  constructor(name: string, producer: () => Producer) {
    this.#film = readFilm(name)
    this.#producer = producer
  }

  layerFor(): VideoProfile {
    return 'default'
  }

  /** Goes back to the last one, which the others hardly see. */
  askKeyFrame(): void {
    const { frames } = this.#film
    while (this.#at > 0 && !isKeyFrame(frames[this.#at])) this.#at--
  }

  follow(isWatched: boolean): void {
    clearInterval(this.#timer)
    if (!isWatched) return
    const ms = 1000 / this.#film.rate
    const play = () => {
      const frame = this.#film.frames[this.#at]
      this.#at = (this.#at + 1) % this.#film.frames.length
      if (frame) this.#sender.send(this.#producer(), frame, ms)
    }
    // Whoever looks wants to see somebody now.
    queueMicrotask(play)
    this.#timer = setInterval(play, ms).unref()
  }
}
