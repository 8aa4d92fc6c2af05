// Films of simulated people: VP8 frames made beforehand (`scripts/drawFilms.ts`), sent for as long as somebody looks.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { VideoProfile } from '#ui/meetings/room.wire.ts'
import { VIDEO_CLOCK_RATE } from './codec.ts'
import { frameAt, IVF_HEADER } from './ivf.ts'
import type { Producer, Source } from './producer.ts'

interface Film {
  /** How many frames a second the film has. */
  rate: number
  frames: Buffer[]
}

const MOST_BYTES_IN_PACKET = 1150

const films = new Map<string, Film>()

function readFilm(name: string): Film {
  let film = films.get(name)
  if (!film) films.set(name, (film = parse(readFileSync(join(import.meta.dirname, 'films', `${name}.ivf`)))))
  return film
}

function parse(file: Buffer): Film {
  const frames: Buffer[] = []
  for (let next = frameAt(file, IVF_HEADER); next; next = frameAt(file, next.end)) frames.push(next.frame)
  return { rate: file.readUInt32LE(16) / file.readUInt32LE(20), frames }
}

const isKeyFrame = (frame: Buffer | undefined) => ((frame?.[0] ?? 1) & 1) === 0

/** Sends whole frames for a producer that belongs to no client. */
export class FrameSender {
  #sequenceNumber = 0
  #timestamp = 0

  send(producer: Producer, frame: Buffer, ms: number): void {
    this.#timestamp = (this.#timestamp + (ms * VIDEO_CLOCK_RATE) / 1000) >>> 0
    for (let at = 0; at < frame.length; at += MOST_BYTES_IN_PACKET) {
      this.#sequenceNumber = (this.#sequenceNumber + 1) & 0xffff
      const end = at + MOST_BYTES_IN_PACKET
      const header = { ssrc: 0, sequenceNumber: this.#sequenceNumber, timestamp: this.#timestamp }
      // The payload's first byte, VP8's descriptor, says whether a frame begins here.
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

  /** @param producer gives the producer, which is made after its source */
  constructor(name: string, producer: () => Producer) {
    this.#film = readFilm(name)
    this.#producer = producer
  }

  layerFor(): VideoProfile {
    return 'default'
  }

  /** Goes back to the last key frame. Those who were looking already hardly see the jump. */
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
    // The first frame is sent at once: whoever begins to look wants to see somebody now.
    queueMicrotask(play)
    this.#timer = setInterval(play, ms).unref()
  }
}
