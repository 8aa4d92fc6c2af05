// The calls that a demo account has had in the last month.
import { CallDirection, CallHistoryCallType, type CallRecord } from '#ui/calls/callHistory.wire.ts'
import type { Person } from './company.ts'
import { accessCodes, FIRST_INSTANT_CONFERENCE, rooms } from './numberPlan.ts'
import {
  anonymous,
  contactInfoOf,
  customers,
  formerColleague,
  overTheLine,
  stranger,
  type Party,
} from './outsiders.ts'

const COUNT = 75
const { INCOMING, OUTGOING, MISSED } = CallDirection

type Kind = [other: Party, direction: CallDirection, type?: CallHistoryCallType]

const OPENS_AT = 8
const OPEN_SECONDS = 10 * 3600

/** The time, in seconds, since which the office has been open for so long. Closed hours don't count. */
export function inOfficeHours(secondsAgo: number): number {
  const opening = new Date()
  opening.setHours(OPENS_AT, 0, 0, 0)
  const openToday = Math.min(Math.max((Date.now() - opening.getTime()) / 1000, 0), OPEN_SECONDS)
  const daysAgo = Math.ceil((secondsAgo - openToday) / OPEN_SECONDS)
  opening.setDate(opening.getDate() - daysAgo)
  return Math.floor(opening.getTime() / 1000 + openToday - secondsAgo + daysAgo * OPEN_SECONDS)
}

/**
 * The account's past calls, newest first: a missed call an office hour ago, and fewer and fewer towards the month's
 * beginning.
 */
export function usualCalls(owner: Person, people: Person[]): CallRecord[] {
  const colleagues = people
    .filter((person) => person !== owner)
    .map(({ extension, name }): Party => ({ number: extension, name }))
  const others: Kind[] = [
    [overTheLine(customers.helga), INCOMING],
    [overTheLine(customers.marcus), OUTGOING],
    [stranger, MISSED],
    [rooms[0], OUTGOING, CallHistoryCallType.STATIC_CONF],
    [anonymous, MISSED],
    [overTheLine(customers.oliver), OUTGOING],
    [{ number: `*${accessCodes.cmd_voicemail}`, name: '' }, OUTGOING],
    [
      { number: String(FIRST_INSTANT_CONFERENCE), name: `${owner.name}’s conference` },
      OUTGOING,
      CallHistoryCallType.DYNAMIC_CONF,
    ],
    [overTheLine(customers.dana), INCOMING],
    [formerColleague, INCOMING],
    [overTheLine(customers.camille), MISSED],
    [overTheLine(customers.helga), OUTGOING],
    [stranger, INCOMING],
  ]
  const directions = [MISSED, OUTGOING, INCOMING, OUTGOING, INCOMING, INCOMING, OUTGOING]

  return Array.from({ length: COUNT }, (_, index): CallRecord => {
    const turn = Math.floor(index / 2)
    const kind: Kind | undefined = index % 2 ? others[turn % others.length] : undefined
    // Some colleagues are called far more than others.
    const colleague = colleagues[(turn * turn + turn) % 11] ?? stranger
    const [other, direction, type = CallHistoryCallType.REGULAR] = kind ?? [
      colleague,
      directions[turn % directions.length] ?? INCOMING,
    ]
    const minutes = type === CallHistoryCallType.REGULAR ? 9 : 45
    return {
      id: `${owner.extension}-${index}`,
      remoteNumber: other.number,
      remoteName: other.name,
      duration: direction === MISSED ? 0 : 15 + ((index * 977) % (minutes * 60)),
      timestamp: inOfficeHours(3600 + index * 881 + index * index * 182),
      direction,
      type,
      ...contactInfoOf(other.number),
    }
  })
}
