import type { BrowserWindow } from 'electron'
import { beforeEach, expect, test, vi } from 'vitest'
import { log } from '#host/services/log/log.ts'
import { setupLogService, subscribeToLogEntries } from '#host/services/log/logService.ts'
import type { LogEntry } from '#host/types/logs.ts'

type Rules = { args: { safeParse(value: unknown): { success: boolean } }[] }
const { handlers, rules } = vi.hoisted(() => ({
  handlers: new Map<string, (args: unknown[]) => unknown>(),
  rules: new Map<string, Rules>(),
}))
vi.mock('electron', () => ({ app: { name: 'Varnok', getVersion: () => '1', getPath: () => '/data' } }))
vi.mock('#host/main/requests.ts', () => ({
  handle: (member: string, rule: Rules, run: (args: unknown[]) => unknown) => {
    handlers.set(member, run)
    rules.set(member, rule)
  },
}))
const ask = (member: string, ...args: unknown[]) => handlers.get(member)?.(args)

const window = () => {
  const got: unknown[][] = []
  const send = (...message: unknown[]) => got.push(message)
  return { got, window: { isDestroyed: () => false, webContents: { send } } as unknown as BrowserWindow }
}
const main = window()
const viewer = window()
let viewerIsOpen = true

const entry = (id: number, more: object = {}) =>
  ({ id, timestamp: 1, level: 2, category: 'chat', message: `m${id}`, ...more }) as LogEntry

const info = vi.spyOn(log, 'info').mockReturnValue()
beforeEach(() => {
  viewerIsOpen = true
  setupLogService(
    () => main.window,
    () => (viewerIsOpen ? viewer.window : undefined),
  )
  ask('clearLogs')
  main.got.length = viewer.got.length = 0
  info.mockClear()
})

test('the newest 2000 entries are kept, all are written, and each goes to those who listen', () => {
  const heard: number[] = []
  const stop = subscribeToLogEntries(({ id }) => heard.push(id))
  for (let id = 1; id <= 2001; id++) ask('sendLog', entry(id))
  stop()
  ask('sendLog', entry(2002))
  const kept = ask('getLogEntries') as LogEntry[]
  expect([kept.length, kept[0]?.id, kept.at(-1)?.id]).toEqual([2000, 3, 2002])
  expect([heard.length, info.mock.calls.length]).toEqual([2001, 2002])
})

test('an unknown level is written as information, and empty details are left out', () => {
  const odd = entry(1, { level: 7, data: {} })
  expect(rules.get('sendLog')?.args[0]?.safeParse(odd).success).toBe(true)
  ask('sendLog', odd)
  expect(info).toHaveBeenCalledExactlyOnceWith('[chat]', 'm1')
  expect(ask('getLogEntries')).toEqual([odd])
})

test('the main window and the log viewer agree, whichever of them is open', () => {
  expect([ask('getLogVerbose'), ask('getLogLevels'), ask('getLogCategory')]).toEqual([false, null, ''])
  ask('setLogVerbose', true)
  ask('clearLogs')
  ask('updateLogViewerTheme', 'theme-light')
  viewerIsOpen = false
  ask('setLogVerbose', false)
  ask('updateLogViewerTheme', 'theme-dark')
  expect(main.got).toEqual([['onLogSetVerbose', true], ['onLogCleared'], ['onLogSetVerbose', false]])
  expect(viewer.got).toEqual([
    ['onLogSetVerbose', true],
    ['onLogCleared'],
    ['onLogViewerTheme', 'theme-light'],
  ])
})
