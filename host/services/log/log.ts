// The host's log: its own lines and the entries of the pages, in one file for each profile. Never give it a secret.
import { LogFile } from '#host/services/log/logFile.ts'

export type LogLevelName = 'error' | 'warn' | 'info' | 'debug'

/** What the terminal shows too, for people who run the program from there. */
type Echo = 'all' | 'errors' | 'nothing'

/** Lines from before the file is known. */
const early: string[] = []
let file: LogFile | undefined
let echoes: Echo = 'errors'

export function openLog(path: string, { echo }: { echo: Echo }): void {
  file = new LogFile(path)
  echoes = echo
  // The terminal may be closed before the program. Its error, uncaught, would be echoed there and fail again, without
  // end.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => (echoes = 'nothing'))
  if (echo !== 'nothing') console.log(`Log file: ${path}`)
  for (const line of early.splice(0)) file.append(line)
}

/** The full path of the file that is being written. */
export const getLogFilePath = (): string => file?.path ?? ''

const write =
  (level: LogLevelName) =>
  (...parts: unknown[]): void => {
    const line = `[${timestamp(new Date())}] [${level}] ${parts.map(asText).join(' ')}`
    if (echoes === 'all' || (echoes === 'errors' && level === 'error')) console[level](line)
    if (file) file.append(line)
    else early.push(line)
  }

export const log: Record<LogLevelName, (...parts: unknown[]) => void> = {
  error: write('error'),
  warn: write('warn'),
  info: write('info'),
  debug: write('debug'),
}

/** Local time, as in "2026-03-09 08:05:01.007". */
function timestamp(time: Date): string {
  const [month, day, hours, minutes, seconds] = [
    time.getMonth() + 1,
    time.getDate(),
    time.getHours(),
    time.getMinutes(),
    time.getSeconds(),
  ].map((part) => String(part).padStart(2, '0'))
  const milliseconds = String(time.getMilliseconds()).padStart(3, '0')
  return `${time.getFullYear()}-${month}-${day} ${hours}:${minutes}:${seconds}.${milliseconds}`
}

const SECRET_NAME = /pass(w|$)|secret|token|credential|authorization|webauth|cookie|^(agent)?_?pin(_hash)?$/i

/** Records are written without what their field names say is a secret. */
function asText(part: unknown): string {
  if (typeof part === 'string') return part
  if (part instanceof Error) return part.stack ?? String(part)
  try {
    return part === undefined ? 'undefined' : JSON.stringify(part, writeField)
  } catch {
    return '[a record that refers to itself]'
  }
}

function writeField(name: string, value: unknown): unknown {
  if (value instanceof Error) return String(value)
  if (typeof value === 'bigint') return value.toString()
  if (ArrayBuffer.isView(value)) return `[${value.byteLength} bytes]`
  if (SECRET_NAME.test(name) && typeof value !== 'boolean' && value !== null) return '**Content hidden**'
  return value
}
