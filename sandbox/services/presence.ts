// Who is there. Colleagues show what the company's list says until somebody signs in as them.
import {
  PresenceStatus,
  type PresenceEvent,
  type PresenceRecord,
  type PresenceReply,
} from '#ui/session/presence.wire.ts'
import type { SignedInClient } from '../client.ts'
import type { Person } from '../company/company.ts'
import type { PersonRecord } from '../company/people.ts'
import type { Pbx } from '../pbx.ts'
import type { Answer, Service } from './service.ts'

const icons = [PresenceStatus.IDLE, PresenceStatus.BUSY, PresenceStatus.DND, PresenceStatus.AFK]

export function presence(pbx: Pbx): Service {
  const records = new Map(pbx.company.everybody.map((person) => [person, usual(person)]))

  const update = ({ signIn: { person } }: SignedInClient) => {
    const devices = pbx.clients(person).map(({ signIn }) => signIn.device)
    const info = show(person, { devices })
    records.set(person, info)
    const event: PresenceEvent = { type: 'event', event: 'event_presence', info }
    pbx.tell(event)
  }

  return {
    requests: {
      presence: (): Answer<PresenceReply> => ({
        extensions: [...records.values()],
        statuses: [0, 1, 2, 3].map((sc) => ({ sc, sm: '' })),
        my_expiry: 0,
      }),
    },
    signedIn: update,
    signedOut: update,
  }
}

function usual(person: Person): PresenceRecord {
  return person.presence ? show(person, person.presence) : { ...show(person, { devices: [] }), os: 0 }
}

function show({ extension }: Person, seen: NonNullable<PersonRecord['presence']>): PresenceRecord {
  const { devices, status = 0, message = '', minutesAgo = 0 } = seen
  const now = Math.floor(Date.now() / 1000)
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
    ringing: false,
  }
}
