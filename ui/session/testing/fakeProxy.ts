// A client proxy that says only what a test tells it to, and remembers what it was sent.
import '#ui/testing/store.ts'
import { vi } from 'vitest'
import { CvproxyManager } from '#ui/session/cvproxyManager.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import type { Engines } from '#ui/state/engines/ports.ts'

type Frame = Record<string, unknown>

class FakeSocket extends EventTarget {
  static readonly OPEN = 1
  static current: FakeSocket
  /** Whether a new socket opens at all. */
  static answers = true

  readyState = 0
  readonly url: string
  readonly texts: string[] = []

  constructor(url: string) {
    super()
    this.url = new URL(url).href
    FakeSocket.current = this
    if (FakeSocket.answers)
      queueMicrotask(() => {
        if (this.readyState !== 0) return
        this.readyState = FakeSocket.OPEN
        this.dispatchEvent(new Event('open'))
      })
  }

  send(text: string): void {
    this.texts.push(text)
  }

  close(code = 1000, reason = ''): void {
    if (this.readyState === 3) return
    this.readyState = 3
    queueMicrotask(() =>
      this.dispatchEvent(Object.assign(new Event('close'), { code, reason, wasClean: code === 1000 })),
    )
  }
}

vi.stubGlobal('WebSocket', FakeSocket)

export const fakeProxy = {
  set answers(answers: boolean) {
    FakeSocket.answers = answers
  },
  get socket(): FakeSocket {
    return FakeSocket.current
  },
  /** Opens the session's link. */
  async connect(): Promise<FakeSocket> {
    await CvproxyManager.connectTo('wss://pbx.larkfield.test/cvproxy')
    CvproxyManager.setSocketEventHandlers()
    return FakeSocket.current
  },
  say(frame: Frame | string): void {
    const data = typeof frame === 'string' ? frame : JSON.stringify(frame)
    FakeSocket.current.dispatchEvent(new MessageEvent('message', { data }))
  },
  /** What the proxy was sent since the last time that somebody looked. */
  heard(): Frame[] {
    return FakeSocket.current.texts.splice(0).map((text) => JSON.parse(text) as Frame)
  },
}

/** Registers an engine whose operations do nothing but are spies; `given` is what a test needs of it. */
export function fakeEngine<Name extends keyof Engines>(
  name: Name,
  given: Partial<Engines[Name]> = {},
): { [Key in keyof Engines[Name]]: ReturnType<typeof vi.fn> } {
  const operations: Record<string, unknown> = { ...given }
  const spies = new Proxy(operations, {
    get: (target, key: string) => (key in target ? target[key] : (target[key] = vi.fn())),
  })
  registerEngine(name, spies as unknown as Engines[Name])
  return spies as never
}
