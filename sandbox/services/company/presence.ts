// Who is there. Colleagues show what the company's list says until somebody signs in as them, and come and go meanwhile.
import { z } from 'zod'
import { AccountActions, type AccountRequest } from '#ui/session/account.wire.ts'
import {
  PresenceFrames,
  PresenceStatus,
  type PresenceEvent,
  type PresenceRecord,
  type PresenceReply,
} from '#ui/session/presence.wire.ts'
import type { SignedInClient } from '#sandbox/client.ts'
import type { Person } from '#sandbox/company/company.ts'
import type { PersonRecord } from '#sandbox/company/people.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { Hint } from '#sandbox/telephony/exchange.ts'
import type { Answer, Service } from '#sandbox/services/service.ts'

const icons = [PresenceStatus.IDLE, PresenceStatus.BUSY, PresenceStatus.DND, PresenceStatus.AFK]

/** The statuses that the administrator offers beside the four that every client knows. */
const savedStatuses = [
  { sc: PresenceStatus.BUSY, sm: 'In a meeting' },
  { sc: PresenceStatus.AFK, sm: 'Out for lunch' },
]

/** What people go through in a day as whom nobody signs in: available, busy, away, out. */
const day: PersonRecord['presence'][] = [
  { devices: ['desktop'] },
  { devices: ['desktop'], status: 1, message: 'In a meeting' },
  { devices: ['desktop', 'mobile'] },
  { devices: ['desktop'], status: 3 },
  { devices: [], minutesAgo: 0 },
]

const statusRequest = z.object({
  sc: z.number().int().min(0),
  sm: z.string().max(200),
  expiry: z.number().min(0),
}) satisfies z.ZodType<
  Omit<Extract<AccountRequest, { action: typeof AccountActions.CHANGE_STATUS }>, 'action' | 'actionid'>
>

/** A status that somebody has chosen. */
interface Chosen {
  status: number
  message: string
  /** When the status ends, in seconds since the epoch; 0 for never. */
  ends: number
}

const seconds = () => Math.floor(Date.now() / 1000)

export function presence(pbx: Pbx): Service {
  const { everybody } = pbx.company
  const records = new Map(everybody.map((person) => [person, usual(person)]))
  const chosen = pbx.keep('chosen statuses', () => new Map<Person, Chosen>())
  const timers = new Map<Person, NodeJS.Timeout>()

  /** Shows a person's call in place of whatever status they have. */
  const withPhone = (person: Person, record: PresenceRecord): PresenceRecord => {
    const hint = pbx.exchange.hintOf(person)
    const isOnCall = (hint & (Hint.IN_USE | Hint.ON_HOLD)) > 0
    return { ...record, ringing: (hint & Hint.RINGING) > 0, si: isOnCall ? PresenceStatus.ONCALL : record.si }
  }
  const publish = (person: Person, record: PresenceRecord) => {
    records.set(person, record)
    const info = withPhone(person, record)
    const event: PresenceEvent = { type: 'event', event: PresenceFrames.CHANGE, info }
    for (const client of pbx.clients)
      client.send(
        client.signIn.person === person ? { ...event, my_expiry: chosen.get(person)?.ends ?? 0 } : event,
      )
  }
  const update = (person: Person) => {
    const devices = pbx.clients.of(person).map(({ signIn }) => signIn.device)
    const { status = 0, message = '' } = chosen.get(person) ?? {}
    publish(person, show(person, { devices, status, message }))
  }
  const choose = (person: Person, choice: Chosen) => {
    clearTimeout(timers.get(person))
    chosen.set(person, choice)
    const back = () => {
      chosen.delete(person)
      update(person)
    }
    if (choice.ends) timers.set(person, setTimeout(back, (choice.ends - seconds()) * 1000).unref())
  }
  // Statuses that were chosen in an earlier run still end at their time.
  for (const [person, choice] of chosen) choose(person, choice)

  pbx.exchange.on('phone', (person) => publish(person, records.get(person) ?? usual(person)))

  const idle = everybody.filter((person) => person.presence && person !== pbx.company.echo)
  let hour = 0
  setInterval(() => {
    const person = idle[hour % idle.length]
    const seen = day[Math.floor(hour++ / idle.length + hour) % day.length]
    if (person && seen && pbx.clients.of(person).length === 0) publish(person, show(person, seen))
  }, 60_000).unref()

  return {
    requests: {
      [PresenceFrames.LIST]: (_, { signIn }): Answer<PresenceReply> => ({
        extensions: [...records].map(([person, record]) => withPhone(person, record)),
        statuses: savedStatuses,
        my_expiry: chosen.get(signIn.person)?.ends ?? 0,
      }),
      [AccountActions.CHANGE_STATUS]: (request, { signIn }) => {
        const { sc, sm, expiry } = statusRequest.parse(request)
        choose(signIn.person, { status: sc, message: sm, ends: expiry && seconds() + expiry * 60 })
        update(signIn.person)
        return {}
      },
    },
    signedIn: ({ signIn }: SignedInClient) => update(signIn.person),
    signedOut: ({ signIn }: SignedInClient) => update(signIn.person),
  }
}

function usual(person: Person): PresenceRecord {
  return person.presence ? show(person, person.presence) : { ...show(person, { devices: [] }), os: 0 }
}

type Seen = Omit<NonNullable<PersonRecord['presence']>, 'status'> & { status?: number }

function show({ extension }: Person, seen: Seen): PresenceRecord {
  const { devices, status = 0, message = '', minutesAgo = 0 } = seen
  const now = seconds()
  const isHere = devices.length > 0
  const away = icons[status] === PresenceStatus.AFK ? now - 10 * 60 : 1
  return {
    ex: extension,
    sc: status,
    sm: message,
    os: isHere ? 1 : now - minutesAgo * 60,
    ds: devices.includes('desktop') ? away : 0,
    ms: devices.includes('mobile') ? 1 : 0,
    ws: devices.includes('web') ? 1 : 0,
    si: isHere ? (icons[status] ?? PresenceStatus.CUSTOM) : PresenceStatus.OFFLINE,
  }
}
