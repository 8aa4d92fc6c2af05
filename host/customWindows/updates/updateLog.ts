// The log's lines about updates, each with the name of what wrote it.
import { log, type LogLevelName } from '#host/services/log/log.ts'

export function scopedLog(scope: string): Record<LogLevelName, (line: unknown) => void> {
  const at = (level: LogLevelName) => (line: unknown) => log[level](`(${scope})`, line)
  return { error: at('error'), warn: at('warn'), info: at('info'), debug: at('debug') }
}
