// The call history that the PBX keeps for everybody, on whichever device the calls were.
import { z } from 'zod'
import {
  CallDirection,
  CallHistoryCallType,
  type CallHistoryReply,
  type CallRecord,
  type MissedCallsEvent,
} from '#ui/calls/callHistory.wire.ts'
import type { Person } from '../company/company.ts'
import type { Pbx } from '../pbx.ts'
import type { Answer, Service } from './service.ts'

interface History {
  calls: CallRecord[]
  missed: number
  /** Calls up to this second were deleted. */
  lastDeleted: number
}

const historyRequest = z.object({ last_fetch: z.number(), limit: z.number().int().positive() })
const directions = Object.values(CallDirection)
const nowSeconds = () => Math.floor(Date.now() / 1000)

export function callHistory(pbx: Pbx): Service {
  const histories = pbx.keep(
    'call history',
    () => new Map(pbx.company.people.map((person) => [person, usualHistory(person, pbx.company.people)])),
  )
  const historyOf = (person: Person): History =>
    histories.get(person) ?? { calls: [], missed: 0, lastDeleted: 0 }

  const setMissed = (person: Person, missed: number) => {
    historyOf(person).missed = missed
    const event: MissedCallsEvent = {
      type: 'event',
      event: 'event_missed_calls_count',
      missed_calls_count: missed,
    }
    pbx.tell(event, person)
  }

  return {
    requests: {
      cmd_get_call_history: (request, { signIn: { person } }): Answer<CallHistoryReply> => {
        const { last_fetch: lastFetch, limit } = historyRequest.parse(request)
        const { calls, missed, lastDeleted } = historyOf(person)
        return {
          calls: calls.filter(({ timestamp, duration }) => timestamp + duration >= lastFetch).slice(0, limit),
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

/** A call with every colleague, newest first, the first an hour ago. */
function usualHistory(person: Person, people: Person[]): History {
  const calls = people
    .filter((other) => other !== person)
    .map((other, index): CallRecord => {
      const direction = directions[index % directions.length] ?? CallDirection.INCOMING
      return {
        id: `${person.extension}-${other.extension}`,
        remoteNumber: other.extension,
        remoteName: other.name,
        duration: direction === CallDirection.MISSED ? 0 : 40 + 95 * index,
        timestamp: nowSeconds() - 3600 * (1 + index * index),
        direction,
        type: CallHistoryCallType.REGULAR,
      }
    })
  return { calls, missed: 1, lastDeleted: 0 }
}
