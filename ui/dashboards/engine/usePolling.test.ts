// @vitest-environment happy-dom
// How a dashboard stays current, and what it shows when the server is slow or away.
import '#ui/testing/page.ts'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { usePolling, type Knowledge } from '#ui/dashboards/engine/usePolling.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { ApiError } from '#ui/session/rest/apiClient.ts'
import { dashboardFacts } from '#ui/state/dashboardFacts.ts'

const warning = vi.spyOn(toast, 'warning')
const error = vi.spyOn(toast, 'error')
const dismiss = vi.spyOn(toast, 'dismiss')

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
})
afterEach(() => {
  vi.useRealTimers()
  dashboardFacts.isStandalone = false
})

const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000)

/** A board that polls every 5 s, on a server that answers after `delay` seconds unless `refuse` gives an error. */
function open({
  delay = 0,
  refuse = (_kind: string): Error | undefined => undefined,
  isPersistent = false,
} = {}) {
  const group = ref('Sales')
  const isActive = ref(true)
  const period = ref(5000)
  const asked: string[] = []
  const shown = { state: '', day: '' }
  const source = (kind: 'state' | 'day') => ({
    ask: async () => {
      asked.push(`${kind} ${group.value}`)
      const answer = group.value
      await new Promise((resolve) => setTimeout(resolve, server.delay * 1000))
      const failure = server.refuse(kind)
      if (failure) throw failure
      return answer
    },
    take: (answer: string) => (shown[kind] = answer),
    forget: () => (shown[kind] = ''),
  })
  const server = { delay, refuse }
  const scope = effectScope()
  const knowledge = scope.run(() =>
    usePolling({
      isActive: () => isActive.value,
      period: () => period.value,
      subject: () => group.value,
      state: source('state'),
      day: source('day'),
      isPersistent,
    }),
  )
  const close = () => scope.stop()
  onTestFinished(close)
  const states = () => asked.filter((request) => request.startsWith('state')).length
  return {
    group,
    isActive,
    period,
    shown,
    server,
    close,
    states,
    knowledge: (): Knowledge => knowledge!.value,
  }
}

test('no figure of one group ever stands under the name of another, however slow the answers are', async () => {
  const board = open({ delay: 3 })
  await seconds(3)
  expect(board.shown).toEqual({ state: 'Sales', day: 'Sales' })
  board.group.value = 'Support'
  expect(board.shown).toEqual({ state: '', day: '' })
  await seconds(1)
  board.group.value = 'Orders'
  await seconds(2.9)
  expect(board.shown).toEqual({ state: '', day: '' })
  await seconds(0.1)
  expect(board.shown).toEqual({ state: 'Orders', day: 'Orders' })
})

test('a server that needs longer than the period is still heard', async () => {
  const board = open({ delay: 7 })
  await seconds(7)
  expect(board.knowledge()).toBe('known')
  await seconds(30)
  expect(board.states()).toBe(4)
})

test('who leaves while the first answer is awaited leaves no poll behind', async () => {
  const board = open({ delay: 3 })
  for (let visit = 0; visit < 10; visit++) {
    board.isActive.value = false
    board.isActive.value = true
  }
  await seconds(3)
  const before = board.states()
  await seconds(20)
  expect(board.states() - before).toBe(4)
  board.close()
  await seconds(60)
  expect(board.states() - before).toBe(4)
})

test('two failures are made up for, the third in a row is told and ends the polling', async () => {
  let failures = 2
  const refuse = () => (failures-- > 0 ? new Error('No.') : undefined)
  const board = open({ refuse })
  await seconds(60)
  expect([board.knowledge(), warning.mock.calls]).toEqual(['known', []])
  board.server.refuse = () => new ApiError('No.', { url: '' }, { status: 401 } as never)
  await seconds(15)
  expect(board.knowledge()).toBe('failed')
  expect(board.shown).toEqual({ state: '', day: 'Sales' })
  expect(error).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('sign-in'), expect.anything())
  const before = board.states()
  await seconds(300)
  expect(board.states()).toBe(before)
})

test('a day that nobody can tell leaves the live figures alone, and comes back by itself', async () => {
  const board = open()
  await seconds(1)
  board.server.refuse = (kind) => (kind === 'day' ? new Error('No.') : undefined)
  await seconds(300)
  expect([board.shown, warning.mock.calls.length]).toEqual([{ state: 'Sales', day: 'Sales' }, 0])
  await seconds(100)
  expect([board.shown, warning.mock.calls.length]).toEqual([{ state: 'Sales', day: '' }, 1])
  expect(board.knowledge()).toBe('known')
  board.server.refuse = () => undefined
  await seconds(160)
  expect(board.shown.day).toBe('Sales')
})

test('a window on a wall soon tries again, and takes its notice back', async () => {
  dashboardFacts.isStandalone = true
  const board = open({ refuse: () => new Error('No.') })
  await seconds(11)
  expect([board.knowledge(), warning.mock.calls.length]).toEqual(['failed', 1])
  board.server.refuse = () => undefined
  dismiss.mockClear()
  await seconds(2)
  expect(board.knowledge()).toBe('failed')
  await seconds(2)
  expect(board.knowledge()).toBe('known')
  await seconds(20)
  expect(board.shown).toEqual({ state: 'Sales', day: 'Sales' })
  expect(dismiss).toHaveBeenCalled()
})

test('a dashboard that has given up goes on as soon as the network is back', async () => {
  const board = open({ refuse: () => new Error('No.') })
  dispatchEvent(new Event('offline'))
  await seconds(11)
  expect(board.knowledge()).toBe('failed')
  board.server.refuse = () => undefined
  dispatchEvent(new Event('online'))
  await seconds(1)
  expect(board.knowledge()).toBe('known')
})

test('a server that never answers is a failure too, and a table of calls tells each one', async () => {
  const board = open({ delay: 1000, isPersistent: true })
  await seconds(30)
  expect([board.knowledge(), warning.mock.calls.length]).toEqual(['failed', 1])
  board.server.delay = 0
  await seconds(6)
  expect(board.knowledge()).toBe('known')
})

test('after a sleep of the computer the figures of then stand for no longer than a moment', async () => {
  const board = open()
  await seconds(1)
  board.server.delay = 3
  await seconds(6)
  expect(board.shown.state).toBe('Sales')
  await seconds(2)
  vi.setSystemTime(Date.now() + 3_600_000)
  await seconds(3)
  expect([board.shown, board.knowledge()]).toEqual([{ state: '', day: '' }, 'waiting'])
  await seconds(2)
  expect(board.knowledge()).toBe('known')
})
