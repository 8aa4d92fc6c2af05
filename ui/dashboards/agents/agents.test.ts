// What the filters of the agents' table find, and how often the day's statistics are asked for.
import '#ui/testing/store.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { Agent } from '#ui/contactCentre/engine/people/agent.ts'
import { AgentState } from '#ui/contactCentre/records/agentState.ts'
import { readStatisticsOfAgents } from '#ui/dashboards/agentStatistics.ts'
import { agentColumns } from '#ui/dashboards/agents/agentColumns.ts'
import { useStatistics } from '#ui/dashboards/useStatistics.ts'
import { leavesOf } from '#ui/tables/columns.ts'

/**
 * Runs the real filter functions of the agents' columns on agents built from the service's form,
 * with the clock held at one moment. A second part drives the polling of statistics with fake
 * timers and a slow answer, and watches which questions are open and which answers are kept. The
 * last part looks up an agent's day under keys of several forms.
 */
const NOW = 1_790_000_000
const HOUR = 3600

/**
 * For a pause the login lies four hours before `since`. Taking the login for the start of the
 * pause would give lunch six hours instead of two, and "not more than two" would fail.
 */
const agentIn = (state: AgentState, since: number, reason = '') =>
  new Agent({
    id: 'Agent/1042',
    name: 'Ada',
    channels: 0,
    show_in_dashboard: true,
    status: {
      state,
      login_time: state === AgentState.PAUSED ? since - 4 * HOUR : since,
      pause_time: since,
      busy: false,
      pause_reason: reason,
    },
    dashboard_info: {
      active_conversations: [{ channel: 'voice', count: 1, limit: 1, oldest_time: since }],
      capacity: { current: 3, limit: 8 },
    },
  })

const columns = leavesOf(agentColumns({ now: ref(NOW), isActiveRow: () => false, onInfo: () => undefined }))

/**
 * Imitates the little of a table row that the filters read. For an unknown column the result is
 * undefined, which equals neither true nor false, so a mistyped id fails the test.
 */
function passes(original: Agent, columnId: string, filter: unknown): boolean | undefined {
  const column = columns.find(({ id }) => id === columnId)
  const row = { id: '', original, getValue: () => column?.accessorFn?.(original) }
  return column?.filterFn?.(row, columnId, filter)
}

const lunch = agentIn(AgentState.PAUSED, NOW - 2 * HOUR, 'Lunch')
const longerThan = (value: string) => ({ filterType: 0, value })

test.each<[string, Agent, string, unknown, boolean]>([
  ['a pause with a reason is a pause', lunch, 'state', ['paused'], true],
  ['a pause is no work', lunch, 'state', ['online', 'offline'], false],
  ['two hours are more than 90 minutes', lunch, 'loginTime', longerThan('01:30'), true],
  ['two hours are not more than two', lunch, 'loginTime', longerThan('02:00'), false],
  [
    'a time in milliseconds',
    agentIn(AgentState.ONLINE, (NOW - 2 * HOUR) * 1000),
    'loginTime',
    longerThan('01:30'),
    true,
  ],
  ['who is offline has no time', agentIn(AgentState.OFFLINE, 1), 'loginTime', longerThan('00:00'), false],
  ['somebody on a call', lunch, 'calls', ['busy'], true],
  ['a workload as it is shown', lunch, 'workload', { filterType: 2, value: 38 }, true],
  ['a day that nobody knows is not 0', lunch, 'totalConversations', { filterType: 2, value: 0 }, false],
])('%s', (_, agent, column, filter, isFound) => {
  expect(passes(agent, column, filter)).toBe(isFound)
})

test('however often somebody looks away, and however slow the service is, one question is open at a time', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('document', Object.assign(new EventTarget(), { visibilityState: 'visible' }))
  const scope = effectScope()
  // Registered before the first expectation, so that the timers and globals are restored even when
  // the test fails.
  onTestFinished(() => {
    scope.stop()
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  const isShown = ref(false)
  const open = new Set<AbortSignal>()
  const taken: number[] = []
  let asked = 0
  scope.run(() =>
    useStatistics({
      isShown: () => isShown.value,
      period: 30_000,
      // An answer takes 40 s, longer than the period of 30 s, so polling by the clock alone would
      // overlap. It ignores the abort: a dropped question stays in `open` until its time is up,
      // and its number tells which question an answer belongs to.
      ask: async (signal) => {
        const number = ++asked
        open.add(signal)
        await new Promise((resolve) => setTimeout(resolve, 40_000))
        open.delete(signal)
        return number
      },
      take: (number) => taken.push(number),
      forget: () => (taken.length = 0),
      isPatient: true,
    }),
  )
  // Twenty flips from false show the page ten times and leave it hidden. The showing after the
  // loop is the eleventh, which is why the first answer taken is 11.
  for (let time = 0; time < 20; time++) {
    isShown.value = !isShown.value
    await nextTick()
  }
  isShown.value = true
  await nextTick()
  // Dropped questions are still in the set, so only those that aren't aborted count.
  expect([...open].filter(({ aborted }) => !aborted)).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(150_000)
  expect(taken).toEqual([11, 12])

  // What was read hours ago isn't shown as today's.
  isShown.value = false
  await vi.advanceTimersByTimeAsync(3_600_000)
  isShown.value = true
  // Two seconds are too short for a new answer, so an empty list means that the old ones were
  // forgotten.
  await vi.advanceTimersByTimeAsync(2000)
  expect(taken).toEqual([])

  // Nor are old statistics shown at the next visit to the page.
  await vi.advanceTimersByTimeAsync(40_000)
  expect(taken).toHaveLength(1)
  scope.stop()
  expect(taken).toEqual([])
})

// "Agent/42" ends in the same digits as 1042 but must not match it, since the whole run of letters
// and digits at the end is compared.
test.each(['Agent/1042', '1042', 'agent_1042'])(
  'the day under "%s" is found by the agent’s id, and whom the answer lacks has done nothing yet',
  (key) => {
    const dayOf = readStatisticsOfAgents({ [key]: { total: 3 } })
    expect([dayOf('Agent/1042').total, dayOf('Agent/42').total]).toEqual([3, 0])
  },
)
