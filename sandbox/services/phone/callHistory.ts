// The call history that the PBX keeps for everybody, on whichever device the calls were.
import { z } from 'zod'
import {
  CallDirection,
  CallHistoryCallType,
  type CallHistoryEvent,
  type CallHistoryReply,
  type CallRecord,
  type MissedCallsEvent,
} from '#ui/calls/callHistory.wire.ts'
import { CallField, CallNews } from '#ui/session/calls.wire.ts'
import type { Person } from '#sandbox/company/company.ts'
import { contactInfoOf } from '#sandbox/company/outsiders.ts'
import { usualCalls } from '#sandbox/company/usualCalls.ts'
import { Book, nameOf, plainNumber } from '#sandbox/contacts/book.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import type { Leg } from '#sandbox/telephony/legs/leg.ts'
import { Cause } from '#sandbox/telephony/legs/phone.ts'
import { settingsOf } from '#sandbox/services/company/configuration.ts'
import type { Answer, Service } from '#sandbox/services/service.ts'

interface History {
  /** The calls, the one that ended last first, each with the second of its end. */
  calls: { call: CallRecord; ended: number }[]
  missed: number
  /** Calls up to this second were deleted. */
  lastDeleted: number
}

const historyRequest = z.object({ last_fetch: z.number(), limit: z.number().int().positive() })
const nowSeconds = () => Math.floor(Date.now() / 1000)

export function callHistory(pbx: Pbx): Service {
  const histories = pbx.keep('call history', () => new Map<Person, History>())
  const historyOf = (person: Person): History => {
    const history = histories.get(person) ?? usualHistory(person, pbx.company.people)
    histories.set(person, history)
    return history
  }

  const book = new Book(pbx)
  const contactOf = (person: Person, number: string): ContactInfo => {
    const entry = book
      .seenBy(person)
      .find(({ phones }) => phones.some((phone) => plainNumber(phone.number) === plainNumber(number)))
    const customer = contactInfoOf(number)
    if (!entry || customer.contact_info?.source === 'crm') return customer
    return { contact_info: { id: entry.id, source: 'plm', name: nameOf(entry) } }
  }

  const setMissed = (person: Person, missed: number) => {
    historyOf(person).missed = missed
    const event: MissedCallsEvent = {
      type: 'event',
      event: CallNews.MISSED_CALLS,
      missed_calls_count: missed,
    }
    pbx.clients.tell(event, person)
  }

  pbx.exchange.on('ended', (leg, cause) => {
    const { person } = leg
    if (!person || person === pbx.company.echo || cause === Cause.ANSWERED_ELSEWHERE) return
    // A call that the sandbox has played for somebody isn't kept as theirs, unless it is one that they have missed.
    const isMissed = leg.record.incoming && !leg.connectedAt
    if (!isMissed && !leg.wasAttended && !leg.isAttended) return
    // Without this feature of the PBX, each client keeps a history of its own.
    if (!settingsOf(pbx).features.CVP_CALL_HISTORY_SYNC) return
    const history = historyOf(person)
    const call = toEntry(leg, (number) => contactOf(person, number))
    const event: CallHistoryEvent = { type: 'event', event: CallNews.HISTORY, [CallField.ENTRY]: call }
    history.calls.unshift({ call, ended: nowSeconds() })
    pbx.clients.tell(event, person)
    if (call.direction === CallDirection.MISSED) setMissed(person, history.missed + 1)
  })

  return {
    requests: {
      cmd_get_call_history: (request, { signIn: { person } }): Answer<CallHistoryReply> => {
        const { last_fetch: lastFetch, limit } = historyRequest.parse(request)
        const { calls, missed, lastDeleted } = historyOf(person)
        return {
          calls: calls
            .filter(({ ended }) => ended >= lastFetch)
            .slice(0, limit)
            .map(({ call }) => call),
          missed_calls_count: missed,
          last_deleted: lastDeleted,
          sync_timestamp: nowSeconds(),
        }
      },
      cmd_call_history_seen: (_, { signIn: { person } }) => {
        setMissed(person, 0)
        return {}
      },
      cmd_clear_call_history: (_, { signIn: { person } }) => {
        histories.set(person, { calls: [], missed: 0, lastDeleted: nowSeconds() })
        setMissed(person, 0)
        return {}
      },
    },
  }
}

type ContactInfo = Pick<CallRecord, 'contact_info'>

function toEntry(
  { record, connectedAt, firstParty }: Leg,
  contactOf: (number: string) => ContactInfo,
): CallRecord {
  const { cdr_uid, connectedNum, connectedName, time, incoming, confid, dynamic_conf } = record
  const { number, name } = firstParty && !confid ? firstParty : { number: connectedNum, name: connectedName }
  const taken = connectedAt ? CallDirection.INCOMING : CallDirection.MISSED
  const conference = dynamic_conf ? CallHistoryCallType.DYNAMIC_CONF : CallHistoryCallType.STATIC_CONF
  return {
    id: cdr_uid,
    remoteNumber: number,
    remoteName: name,
    duration: connectedAt ? Math.round((Date.now() - connectedAt) / 1000) : 0,
    timestamp: time,
    direction: incoming ? taken : CallDirection.OUTGOING,
    type: confid ? conference : CallHistoryCallType.REGULAR,
    ...contactOf(number),
  }
}

function usualHistory(person: Person, people: Person[]): History {
  const calls = usualCalls(person, people).map((call) => ({ call, ended: call.timestamp + call.duration }))
  return { calls, missed: 1, lastDeleted: 0 }
}
