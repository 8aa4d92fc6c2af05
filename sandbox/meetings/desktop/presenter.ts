// Somebody whom the sandbox plays shares a desktop, and lets others work on it.
import type { ScreenEvent } from '#ui/meetings/media.wire.ts'
import type { VideoProfile } from '#ui/meetings/room.wire.ts'
import { FrameSender } from '#sandbox/meetings/rooms/film.ts'
import type { Producer, Source } from '#sandbox/meetings/rooms/producer.ts'
import { drawDesktop, type DesktopState } from './drawing.ts'
import { Encoder } from './encoder.ts'

const DRAW_EVERY_MS = 100
/** How often the desktop is drawn if nothing but its clock changes. */
const TICK_MS = 1000

/** X11's numbers of the keys that give no character, with the keys' names. */
const named: Record<number, string> = {
  0xff08: 'Backspace',
  0xff09: 'Tab',
  0xff0d: 'Enter',
  0xff1b: 'Escape',
  0xff50: 'Home',
  0xff51: 'Left',
  0xff52: 'Up',
  0xff53: 'Right',
  0xff54: 'Down',
  0xff57: 'End',
  0xffe1: 'Shift',
  0xffe2: 'Shift',
  0xffe3: 'Ctrl',
  0xffe4: 'Ctrl',
  0xffe9: 'Alt',
  0xffea: 'Alt',
  0xffeb: 'Meta',
  0xffff: 'Delete',
}
const UNICODE = 0x1000000

const characterOf = (key: number): string =>
  key > UNICODE ? String.fromCodePoint(key - UNICODE) : key < 0x100 ? String.fromCodePoint(key) : ''

export class Presenter implements Source {
  /** The uuid of the person who has control over the desktop; only their input counts. */
  controller = ''
  readonly #producer: () => Producer
  readonly #sender = new FrameSender()
  readonly #held = new Set<number>()
  readonly #state: DesktopState = { text: '', status: '', pointer: undefined }
  #encoder: Encoder | undefined
  #timer: NodeJS.Timeout | undefined
  #drawnAt = 0
  #hasChanged = true
  #last: { frame: Buffer; at: number } | undefined
  #isWatched = false

  /** @param producer gives the producer, which is made after its source */
  constructor(producer: () => Producer) {
    this.#producer = producer
  }

  layerFor(): VideoProfile {
    return 'default'
  }

  askKeyFrame(): void {
    if (this.#last) this.#send(this.#last.frame)
  }

  follow(isWatched: boolean): void {
    this.#isWatched = isWatched
    clearInterval(this.#timer)
    if (isWatched) {
      this.#timer = setInterval(() => this.#draw(), DRAW_EVERY_MS).unref()
      void this.#encode()
    } else {
      this.#encoder?.stop()
      this.#encoder = undefined
    }
  }

  /** Notes that this presenter has given somebody control over the desktop, or taken it back. */
  told(to: string, { type }: ScreenEvent): void {
    if (type === 'grant_control') this.controller = to
    if (type !== 'remove_control') return
    this.controller = ''
    this.#held.clear()
    this.#say('')
  }

  take(from: string, event: ScreenEvent): void {
    if (from !== this.controller) return
    if (event.type === 'mouse' && 'x' in event) {
      this.#state.pointer = { x: Math.round(event.x), y: Math.round(event.y) }
      this.#say(event.pressed ? `Button ${event.button} at ${event.x}, ${event.y}` : this.#state.status)
    }
    if (event.type === 'mouse' && 'wheelY' in event) this.#say(`Wheel ${event.wheelX}, ${event.wheelY}`)
    if (event.type === 'clipboard') this.#say(`Clipboard: ${event.text}`)
    if (event.type === 'key') this.#press(event.key, event.pressed === 1)
  }

  #press(key: number, isPressed: boolean): void {
    if (isPressed) this.#held.add(key)
    else this.#held.delete(key)
    const { text } = this.#state
    if (isPressed && named[key] === 'Backspace') this.#state.text = Array.from(text).slice(0, -1).join('')
    else if (isPressed) this.#state.text += named[key] === 'Enter' ? '\n' : characterOf(key)
    const names = [...this.#held].map((held) => named[held] ?? (characterOf(held) || held.toString(16)))
    this.#say(names.length > 0 ? `Held: ${names.join(' ')}` : '')
  }

  #say(status: string): void {
    this.#state.status = status
    this.#hasChanged = true
  }

  async #encode(): Promise<void> {
    const encoder = await Encoder.start((frame) => this.#send(frame))
    if (!this.#isWatched || this.#encoder) {
      encoder.stop()
      return
    }
    this.#encoder = encoder
    this.#hasChanged = true
  }

  #draw(): void {
    const now = performance.now()
    if (!this.#encoder || (!this.#hasChanged && now - this.#drawnAt < TICK_MS)) return
    this.#hasChanged = false
    this.#drawnAt = now
    this.#encoder.encode(drawDesktop(this.#state))
  }

  #send(frame: Buffer): void {
    const now = performance.now()
    this.#sender.send(this.#producer(), frame, now - (this.#last?.at ?? now - DRAW_EVERY_MS))
    this.#last = { frame, at: now }
  }
}
