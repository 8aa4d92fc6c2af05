// The page's link to the sandbox's meeting server, without a network: each socket is a pair of events.
import { EventEmitter } from 'node:events'
import type { WebSocket as ServerSocket } from 'ws'
import { vi } from 'vitest'
import { Control } from '#sandbox/control.ts'
import { Pbx } from '#sandbox/pbx.ts'
import { FaultList } from '#sandbox/server/faults.ts'
import { Line } from '#sandbox/server/line.ts'
import { NameServer } from '#sandbox/server/nameServer.ts'
import { meetings } from '#sandbox/services/meetings/link.ts'
import { MEETING_SERVER_PATH } from '#ui/meetings/meetings.wire.ts'

const pbx = new Pbx([meetings], () => undefined)
const faults = new FaultList()
export const { meetings: control } = new Control(
  pbx,
  faults,
  Object.create(NameServer.prototype) as NameServer,
)
export const people = pbx.company.people

/** Whether the server can be reached at all. */
export const server = { isUp: true, faults, pbx }

class PageSocket extends EventTarget {
  static readonly OPEN = 1
  readyState = 0
  readonly #far = new EventEmitter()

  constructor() {
    super()
    queueMicrotask(() => (server.isUp ? this.#open() : this.#end()))
  }

  #open(): void {
    const far = Object.assign(this.#far, {
      send: (data: string) => queueMicrotask(() => this.dispatchEvent(new MessageEvent('message', { data }))),
      close: () => this.#end(),
      terminate: () => this.#end(),
    })
    pbx.sockets.get(MEETING_SERVER_PATH)!(
      new Line(far as unknown as ServerSocket, faults, MEETING_SERVER_PATH),
      new URL('https://pbx.localhost'),
    )
    this.readyState = PageSocket.OPEN
    this.dispatchEvent(new Event('open'))
  }

  send(text: string): void {
    this.#far.emit('message', Buffer.from(text), false)
  }

  close(): void {
    this.#end()
  }

  #end(): void {
    if (this.readyState === 3) return
    this.readyState = 3
    this.#far.emit('close')
    this.dispatchEvent(Object.assign(new Event('close'), { code: 1006, reason: '', wasClean: false }))
  }
}

vi.stubGlobal('WebSocket', PageSocket)
