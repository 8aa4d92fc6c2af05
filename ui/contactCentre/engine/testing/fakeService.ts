// A contact-centre service for tests that need its connection to die at a certain moment, or its answers to be strange.
import { vi } from 'vitest'
import type {
  OmniActions,
  OmniEvents,
  OmniLoginReply,
  OmniMessageRecord,
  OmniRequest,
  OmniTicketRecord,
} from '#ui/contactCentre/omni.wire.ts'

type Answer = object | { refuse: number } | undefined

export const ticketOf = (id: string, fields: Partial<OmniTicketRecord> = {}): OmniTicketRecord => ({
  ticket_id: id,
  assignee: 'Agent/2001',
  queue_id: 'chat',
  channel: 'livechat',
  endpoint: 'site',
  ticket_status: 'Open',
  creation_time: 1_790_000_000,
  customer_id: `customer of ${id}`,
  customer_name: 'Vera',
  subject: '',
  description: '',
  pending: false,
  ...fields,
})

/** A message, written by the customer unless something else is said. Its time is that of its number. */
export const messageOf = (
  id: number | string,
  fields: Partial<OmniMessageRecord> = {},
): OmniMessageRecord => ({
  id: String(id),
  time: 1_790_000_000e9 + Number.parseInt(String(id), 10) * 1e9,
  type: 'msg',
  from: 'visitor',
  message: `Text ${id}`,
  status: 'Delivered',
  ...fields,
})

/** What the service has, and what it was asked. A test gives and changes it. */
export const service = {
  /** Whether a socket opens at all. */
  isUp: true,
  tickets: [] as OmniTicketRecord[],
  /** The messages by ticket, oldest first. */
  messages: {} as Record<string, OmniMessageRecord[]>,
  /** What the service answers in place of the usual. Where a function returns nothing, no answer ever comes. */
  answers: {} as { [Action in keyof OmniActions]?: (payload: OmniActions[Action][0]) => Answer },
  asked: [] as OmniRequest[],
  socket: undefined as FakeSocket | undefined,

  payloads<Action extends keyof OmniActions>(action: Action): OmniActions[Action][0][] {
    return service.asked.flatMap((request) => (request.action === action ? [request.payload as never] : []))
  },
  tell<Name extends keyof OmniEvents>(event: Name, payload: OmniEvents[Name]): void {
    service.socket?.receive({ event, payload })
  },
}

class FakeSocket {
  static readonly OPEN = 1
  readyState = 0
  onopen?: () => void
  onclose?: () => void
  onmessage?: (event: { data: string }) => void

  constructor() {
    service.socket = this
    setTimeout(() => {
      this.readyState = service.isUp ? FakeSocket.OPEN : 3
      if (service.isUp) this.onopen?.()
      else this.onclose?.()
    })
  }

  send(text: string): void {
    const request = JSON.parse(text) as OmniRequest
    setTimeout(() => this.#answer(request))
  }
  receive(frame: object): void {
    if (this.readyState === FakeSocket.OPEN) this.onmessage?.({ data: JSON.stringify(frame) })
  }
  lose(): void {
    this.readyState = 3
    this.onclose?.()
  }
  close(): void {
    this.readyState = 3
  }

  #answer(request: OmniRequest): void {
    if (this.readyState !== FakeSocket.OPEN) return
    service.asked.push(request)
    const { action, action_id, payload } = request
    const own = service.answers[action] as ((asked: object) => Answer) | undefined
    const answer = own ? own(payload) : usual(action, payload)
    if (!answer) return
    const outcome =
      'refuse' in answer ? { success: 0, err_code: answer.refuse } : { success: 1, payload: answer }
    this.receive({ event: 'response', action, action_id, ...outcome })
  }
}

function usual(action: string, payload: object): object {
  if (action === 'login') return { tickets: service.tickets } satisfies Partial<OmniLoginReply>
  if (action !== 'get_msg') return {}
  const { ticket_id, from_msg_id } = payload as OmniActions['get_msg'][0]
  const all = service.messages[ticket_id] ?? []
  const end = from_msg_id ? all.findIndex(({ id }) => id === from_msg_id) : all.length
  return { ticket_id, chat_member: 1, messages: all.slice(Math.max(0, end - 15), end) }
}

vi.stubGlobal('WebSocket', FakeSocket)
