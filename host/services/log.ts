// Writes what pages log to the host's output.
import * as z from 'zod'
import type { LogEntry } from '#host/types/logs.ts'

const levels = [console.error, console.warn, console.info, console.debug]

export const logEntry = z.object({
  id: z.number(),
  timestamp: z.number(),
  level: z.literal([0, 1, 2, 3]),
  category: z.literal([
    'sip',
    'cvproxy',
    'chat',
    'database',
    'media',
    'omni',
    'api',
    'app',
    'crm',
    'meeting',
    'system',
  ]),
  message: z.string(),
  data: z.record(z.string(), z.unknown()).optional(),
})

export function writeLogEntry({ level, category, message, data }: LogEntry): void {
  levels[level]?.(`[${category}] ${message}`, ...(data && Object.keys(data).length > 0 ? [data] : []))
}
