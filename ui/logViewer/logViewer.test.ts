// @vitest-environment happy-dom
// What the viewer lists in the main window and in its own, and what it tells the host.
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import type { LogEntry } from '#host/types/logs.ts'

const entry = (id: number, more: Partial<LogEntry> = {}): LogEntry => ({
  id,
  timestamp: Date.UTC(2026, 4, 7, 9, 5, id),
  level: 2,
  category: 'app',
  message: `entry ${id}`,
  ...more,
})

type Listener = (...payload: never[]) => void

/** A host that holds a ring of entries; its pushes go to whoever listens. */
function makeHost(ring: LogEntry[], verbose = false, levels: number[] | null = null, category = '') {
  const listeners = new Map<string, Set<Listener>>()
  const subscribe = (name: string) => (listener: Listener) => {
    const set = listeners.get(name) ?? new Set()
    listeners.set(name, set.add(listener))
    return () => set.delete(listener)
  }
  return {
    sendLog: vi.fn(),
    setLogVerbose: vi.fn(),
    clearLogs: vi.fn(),
    syncLogLevels: vi.fn(),
    syncLogCategory: vi.fn(),
    getLogEntries: () => Promise.resolve(ring),
    getLogVerbose: () => Promise.resolve(verbose),
    getLogLevels: () => Promise.resolve(levels),
    getLogCategory: () => Promise.resolve(category),
    onLogEntryStreamed: subscribe('entry'),
    onLogCleared: subscribe('cleared'),
    onLogSetVerbose: subscribe('verbose'),
    push: (name: string, ...payload: unknown[]) =>
      listeners.get(name)?.forEach((listener) => listener(...(payload as never[]))),
  }
}

let scope: EffectScope

/** A viewer on a page that has just been loaded. */
async function open(mode: 'pageLog' | 'hostLog', host?: ReturnType<typeof makeHost>) {
  vi.stubGlobal('desktopAPI', host)
  vi.resetModules()
  const { useLogViewer } = await import('#ui/logViewer/useLogViewer.ts')
  const sources = await import('#ui/logViewer/logSources.ts')
  const { logger } = await import('#ui/foundation/logger.ts')
  const viewer = scope.run(() => useLogViewer(sources[mode]()))!
  const listed = () => viewer.listed.value.map(({ message }) => message)
  return { viewer, logger, listed }
}

beforeEach(() => {
  localStorage.clear()
  scope = effectScope()
})
afterEach(() => {
  scope.stop()
  vi.unstubAllGlobals()
})

test('filters by category, level and message', async () => {
  const { viewer, logger, listed } = await open('pageLog')
  logger.sip.info('[CONN] registered')
  logger.chat.error('no answer', { hint: 'conn' })
  logger.chat.warn('late')
  viewer.search.value = 'conn'
  expect(listed()).toEqual(['[CONN] registered'])
  viewer.search.value = ''
  viewer.toggleLevel(1)
  expect(listed()).toEqual(['[CONN] registered', 'no answer'])

  viewer.chooseCategory('sip')
  logger.chat.error('meanwhile')
  expect(listed()).toEqual(['[CONN] registered'])
  viewer.chooseCategory('')
  expect(listed()).toEqual(['[CONN] registered', 'no answer', 'meanwhile'])

  viewer.chooseCategory('chat')
  viewer.clear()
  viewer.chooseCategory('')
  expect(listed()).toEqual(['[CONN] registered'])
})

test('holds everything at first and the newest 2000 once something comes', async () => {
  const { viewer, logger, listed } = await open('pageLog')
  for (let i = 0; i < 1500; i++) {
    logger.sip.info('sip')
    logger.chat.info('chat')
  }
  viewer.chooseCategory('')
  expect(listed()).toHaveLength(3000)
  logger.app.info('last')
  expect(listed()).toHaveLength(2000)
  expect(listed().at(-1)).toBe('last')
})

test('verbose shows every level, tells the host, and comes back from it without an echo', async () => {
  const host = makeHost([])
  const { viewer, logger } = await open('pageLog', host)
  viewer.toggleLevel(0)
  host.setLogVerbose.mockClear()
  viewer.toggleVerbose()
  expect(viewer.levels.value).toEqual([0, 1, 2, 3])
  expect(logger.isVerbose()).toBe(true)
  expect(host.setLogVerbose.mock.calls).toEqual([[true]])
  expect(host.syncLogLevels).toHaveBeenLastCalledWith([0, 1, 2, 3])

  host.push('verbose', false)
  expect(viewer.isVerbose.value).toBe(false)
  expect(viewer.levels.value).toEqual([0, 1, 2])
  expect(host.setLogVerbose).toHaveBeenCalledTimes(1)
})

test("the viewer's own window opens as the main window's viewer was left, and follows the host", async () => {
  const ring = [entry(1), entry(2, { category: 'sip' })]
  const answer = Promise.withResolvers<LogEntry[]>()
  const host = { ...makeHost([], true, [0, 2], 'sip'), getLogEntries: () => answer.promise }
  const { viewer, listed } = await open('hostLog', host)
  host.push('entry', ring[1])
  answer.resolve(ring)
  await vi.waitFor(() => expect(listed()).toEqual(['entry 2']))
  expect(viewer.levels.value).toEqual([0, 2])
  host.push('entry', entry(3, { category: 'sip' }))
  expect(listed()).toEqual(['entry 2', 'entry 3'])

  viewer.clear()
  expect(host.clearLogs).toHaveBeenCalledOnce()
  host.push('cleared')
  expect(listed()).toEqual([])
  scope.stop()
  host.push('entry', entry(4, { category: 'sip' }))
  expect(listed()).toEqual([])
})

test('entries are written as lines and as a file, whatever their details are', async () => {
  const { asFile, asLines } = await import('#ui/logViewer/exportedLog.ts')
  const cyclic: Record<string, unknown> = {}
  cyclic.self = cyclic
  const entries = [
    entry(1, { data: {} }),
    entry(2, { level: 0, data: { since: 5n } }),
    entry(3, { data: cyclic }),
  ]
  expect(asLines(entries).split('\n')).toEqual([
    '2026-05-07T09:05:01.000Z [INFO] [Application] entry 1  {}',
    '2026-05-07T09:05:02.000Z [ERROR] [Application] entry 2  {"since":"5"}',
    '2026-05-07T09:05:03.000Z [INFO] [Application] entry 3  [object Object]',
  ])
  const { name, content } = asFile(entries)
  expect(name).toMatch(/^logs-\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d\.json$/)
  expect(JSON.parse(await content.text())).toMatchObject([
    { id: 1, level: 'INFO', time: '2026-05-07T09:05:01.000Z' },
    { id: 2, level: 'ERROR', data: { since: '5' } },
    { id: 3, data: '[object Object]' },
  ])
})
