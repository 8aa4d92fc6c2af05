// The calls that queues and ring groups have had today before the demo begins: one every few minutes since the office opened.
import type { Person } from '#sandbox/company/company.ts'
import { queues, ringGroups } from '#sandbox/company/numberPlan.ts'
import { anonymous, customers, overTheLine, stranger, type Party } from '#sandbox/company/outsiders.ts'
import type { CentreCall } from '#sandbox/centre/calls.ts'

/**
 * Computes a day's finished calls from their running number alone, with remainders in place of
 * random numbers. A later `now` on the same day therefore adds calls and leaves the earlier ones
 * as they were. Times are in milliseconds.
 */
const SECOND = 1000
const EVERY = 220 * SECOND
const LONGEST = 15 * 60 * SECOND

const callers = [...Object.values(customers).map(overTheLine), stranger, anonymous]
export const groups = [...queues.map(({ number }) => number), ...ringGroups.map(({ ext }) => ext)]

/** Who calls which group. In time everybody calls every one. */
export const callAt = (turn: number): { group: string; caller: Party } => ({
  group: groups[(turn + Math.floor(turn / groups.length)) % groups.length] ?? '',
  caller: callers[turn % callers.length] ?? anonymous,
})

export function morningCalls(people: Person[], now = Date.now()): CentreCall[] {
  // For a queue its member agents take calls, and for a ring group those who joined it and take
  // its calls.
  const takers = (group: string) => {
    const agents = queues.find(({ number }) => number === group)?.members
    return people.flatMap(({ extension, account, ringGroups: joined }) => {
      const agent = `Agent/${account.agent?.number}`
      if (agents?.includes(agent)) return { member: extension, agent }
      return joined.get(group)?.takesCalls ? { member: extension } : []
    })
  }
  const opened = new Date(now).setHours(8, 0, 0, 0)
  const closed = new Date(now).setHours(18, 0, 0, 0)
  // The margin exceeds the longest possible call, 99 + 93 + 639 seconds, so that every call has
  // ended by `now`. At 9:00 this gives (3600 - 900) / 220, so 12 calls; before 8:15 there are
  // none.
  const count = Math.max(0, Math.floor((Math.min(now, closed) - LONGEST - opened) / EVERY))
  return Array.from({ length: count }, (_, at): CentreCall => {
    const { group, caller } = callAt(at)
    const members = takers(group)
    const taker = members[at % members.length]
    const joined = opened + at * EVERY + ((at * 7919) % 100) * SECOND
    const wait = (4 + ((at * 131) % 90)) * SECOND
    const call = {
      uid: `morning-${at}`,
      group,
      caller,
      joined,
      rang: new Set(members.map(({ member }) => member)),
    }
    // Every sixth call goes unanswered, as does one to a group without takers, where the remainder
    // by zero finds nobody.
    if (!taker || at % 6 === 5) return { ...call, ended: joined + wait }
    const talk = (40 + ((at * 977) % 600)) * SECOND
    return { ...call, ...taker, answered: joined + wait, ended: joined + wait + talk }
  })
}
