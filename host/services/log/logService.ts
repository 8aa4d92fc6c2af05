// Takes the log entries of all pages: writes them to the log file, keeps the newest for the log viewer, and lets the
// main window and the log viewer agree on what they show.
import { app, type BrowserWindow } from 'electron'
import { arch, release, type } from 'node:os'
import * as z from 'zod'
import { handle } from '#host/main/requests.ts'
import { fullBridge, push, type WindowRole } from '#host/main/windows/windows.ts'
import { getLogFilePath, log, type LogLevelName } from '#host/services/log/log.ts'
import type { LogEntry } from '#host/types/logs.ts'

const MAX_LOG_BUFFER = 2000
const LOG_LEVEL_MAP: Record<number, LogLevelName> = { 0: 'error', 1: 'warn', 2: 'info', 3: 'debug' }

/** A level or category that the host doesn't know is no reason to lose an entry. */
const logEntry = z.object({
  id: z.number(),
  timestamp: z.number(),
  level: z.custom<LogEntry['level']>((level) => typeof level === 'number'),
  category: z.custom<LogEntry['category']>((category) => typeof category === 'string'),
  message: z.string(),
  data: z.record(z.string(), z.unknown()).optional(),
})

/** The newest entries of all pages, oldest first. */
let entries: LogEntry[] = []
const listeners = new Set<(entry: LogEntry) => void>()
let isVerbose = false
let viewerLevels: number[] | null = null
let viewerCategory = ''

type GetWindow = () => BrowserWindow | undefined
const viewers: WindowRole[] = ['main', 'logViewer']

export function setupLogService(getMainWindow: GetWindow, getLogViewerWindow: GetWindow): void {
  const logWindows = () => [getMainWindow(), getLogViewerWindow()]

  handle('sendLog', { from: fullBridge, args: [logEntry] }, ([entry]) => receive(entry))
  handle('getLogEntries', { from: viewers, args: [] }, () => [...entries])
  handle('getLogVerbose', { from: viewers, args: [] }, () => isVerbose)
  handle('getLogLevels', { from: viewers, args: [] }, () => viewerLevels)
  handle('getLogCategory', { from: viewers, args: [] }, () => viewerCategory)
  handle('syncLogLevels', { from: viewers, args: [z.array(z.number())] }, ([levels]) => {
    viewerLevels = levels
  })
  handle('syncLogCategory', { from: viewers, args: [z.string()] }, ([category]) => {
    viewerCategory = category
  })
  // Every page tells when it loads whether it logs everything.
  handle('setLogVerbose', { from: fullBridge, args: [z.boolean()] }, ([verbose]) => {
    isVerbose = verbose
    for (const window of logWindows()) push(window, 'onLogSetVerbose', verbose)
  })
  handle('clearLogs', { from: viewers, args: [] }, () => {
    entries = []
    for (const window of logWindows()) push(window, 'onLogCleared')
  })
  handle('updateLogViewerTheme', { from: ['main'], args: [z.string()] }, ([theme]) =>
    push(getLogViewerWindow(), 'onLogViewerTheme', theme),
  )
  writeBanner()
}

/** Calls the function with every entry from now on; the answer ends that. */
export function subscribeToLogEntries(listener: (entry: LogEntry) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

function receive(entry: LogEntry): void {
  const { level, category, message, data } = entry
  const details = data && Object.keys(data).length > 0 ? [data] : []
  log[LOG_LEVEL_MAP[level] ?? 'info'](`[${category}]`, message, ...details)
  if (entries.length >= MAX_LOG_BUFFER) entries.shift()
  entries.push(entry)
  for (const listener of listeners) listener(entry)
}

/** Shows in the file where a run begins, and what it runs on. */
function writeBanner(): void {
  const { electron, chrome, node } = process.versions
  const rule = '-'.repeat(59)
  for (const line of [
    rule,
    `[app] ${app.name} v${app.getVersion()} starting`,
    `[app] Electron ${electron}, Chromium ${chrome}, Node ${node}`,
    `[app] OS: ${type()} ${release()} (${arch()})`,
    `[app] User data: ${app.getPath('userData')}`,
    `[app] Log file: ${getLogFilePath()}`,
    rule,
  ])
    log.info(line)
}
