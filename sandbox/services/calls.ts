// Calls between desk phones, as the client proxy reports them. Nobody sits at these phones, so they answer by themselves.
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import {
  BgJobState,
  CallState,
  Device,
  type AsyncReport,
  type CallEvent,
  type CallRecordingEvent,
  type CallRecord,
  type CallsReply,
} from '#ui/session/calls.wire.ts'
import type { ProxyReply } from '#ui/session/cvproxy.wire.ts'
import type { SignedInClient } from '../client.ts'
import type { Person } from '../company/company.ts'
import type { Pbx } from '../pbx.ts'
import { Refusal, type Answer, type Service } from './service.ts'

/** How long a phone rings before it answers. */
const RINGING_MS = 1500
const NO_SUCH_CALL = 310

const callRequest = z.object({
  number: z.string().min(1).max(40),
  device: z.number().optional(),
  from_number: z.string().optional(),
})
const controlRequest = z.object({
  call_id: z.string(),
  number: z.string().optional(),
  numbers: z.array(z.string()).optional(),
})

/** One person's side of a call; the other side, if it is a colleague's, has a record of its own. */
interface Leg {
  person: Person
  record: CallRecord
  other?: Leg
}

const recording = { cmd_record_stop: 0, cmd_record_start: 1, cmd_record_pause: 2, cmd_record_resume: 1 }

export function calls(pbx: Pbx): Service {
  const legs = new Map<string, Leg>()
  const findPerson = (number: string) =>
    pbx.company.everybody.find(({ extension }) => extension === number.replace(/^\*(65|212)\*\d+\*/, ''))

  const tell = ({ person, record }: Leg, event: CallEvent['event']) =>
    pbx.tell({ type: 'event', event, ...record }, person)
  const bothOf = (leg: Leg) => [leg, ...(leg.other ? [leg.other] : [])]

  const startLeg = (person: Person, number: string, name: string, incoming: 0 | 1): Leg => {
    const record: CallRecord = {
      uid: randomUUID(),
      cdr_uid: randomUUID(),
      number: person.extension,
      state: incoming ? CallState.RINGING : CallState.DIALING,
      ctype: 0,
      connectedNum: number,
      connectedName: name,
      incoming,
      time: Math.floor(Date.now() / 1000),
    }
    const leg = { person, record }
    legs.set(record.uid, leg)
    tell(leg, 'event_call_started')
    return leg
  }
  const connect = (leg: Leg) => {
    if (!legs.has(leg.record.uid)) return
    for (const side of bothOf(leg)) {
      side.record.state = CallState.CONNECTED
      tell(side, 'event_call_connected')
    }
  }
  const finish = (leg: Leg) => {
    for (const side of bothOf(leg)) if (legs.delete(side.record.uid)) tell(side, 'event_call_finished')
  }
  const dial = (person: Person, number: string) => {
    const callee = findPerson(number)
    const leg = startLeg(person, number, callee?.name ?? '', 0)
    if (callee && callee !== person) {
      leg.other = startLeg(callee, person.extension, person.name, 1)
      leg.other.other = leg
    }
    setTimeout(() => connect(leg), RINGING_MS).unref()
  }
  const find = (uid: string, { signIn }: SignedInClient): Leg => {
    const leg = legs.get(uid)
    if (leg?.person !== signIn.person) throw new Refusal(NO_SUCH_CALL, 'No such call')
    return leg
  }

  const setRecording = (action: keyof typeof recording): NonNullable<Service['requests']> => ({
    [action]: (request, client) => {
      const { record } = find(controlRequest.parse(request).call_id, client)
      record.callrecord = recording[action]
      const event: CallRecordingEvent = {
        type: 'event',
        event: 'event_call_recording',
        uid: record.uid,
        state: record.callrecord,
      }
      pbx.tell(event, client.signIn.person)
      return {}
    },
  })

  return {
    requests: {
      calls: (_, { signIn }): Answer<CallsReply> => ({
        calls: [...legs.values()]
          .filter(({ person }) => person === signIn.person)
          .map(({ record }) => record),
        conferences: [],
      }),
      call: (request, client) => {
        const { number, device } = callRequest.parse(request)
        if (device === Device.DEVICE_SOFTPHONE || device === Device.DEVICE_VARNOK_GO) {
          const report: ProxyReply & Omit<AsyncReport, keyof ProxyReply> = {
            action: 'call',
            actionid: String(device),
            async_req_type: 0,
            state: BgJobState.FAILED,
            state_text: 'This phone is not registered.',
            number,
          }
          client.send(report)
        } else dial(client.signIn.person, number)
        return undefined
      },
      hangup: (request, client) => {
        finish(find(controlRequest.parse(request).call_id, client))
        return {}
      },
      transfer_blind: (request, client) => {
        const { call_id, number = '' } = controlRequest.parse(request)
        const leg = find(call_id, client)
        const caller = leg.other?.person
        finish(leg)
        if (caller) dial(caller, number)
        return {}
      },
      ...setRecording('cmd_record_start'),
      ...setRecording('cmd_record_stop'),
      ...setRecording('cmd_record_pause'),
      ...setRecording('cmd_record_resume'),
    },
  }
}
