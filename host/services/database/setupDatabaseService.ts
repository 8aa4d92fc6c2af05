// The members of the bridge through which the main window's page has its SQL run.
import * as z from 'zod'
import { handle } from '#host/main/requests.ts'
import { DatabaseService, DEFAULT_NAME } from '#host/services/database/databaseService.ts'
import { isSqlValue } from '#host/services/database/values.ts'
import type { BatchStatement, SqlValue } from '#host/types/data.ts'

/** The name comes from the server's login reply: it must not lead out of the folder. */
export const fileName = z.string().regex(/^[a-zA-Z0-9_-]+\.db$/)
const values = z.custom<SqlValue[]>((given) => Array.isArray(given) && given.every(isSqlValue))
const statement: z.ZodType<BatchStatement> = z.object({ sql: z.string(), params: values.optional() })

/** The files lie in `folder`. */
export function setupDatabaseService(folder: string): void {
  const service = new DatabaseService(folder)
  const forStatement: { from: ['main']; args: [z.ZodType<string>, z.ZodType<SqlValue[] | undefined>] } = {
    from: ['main'],
    args: [z.string(), values.optional()],
  }
  handle(
    'connectDatabase',
    { from: ['main'], args: [fileName.default(DEFAULT_NAME), z.array(z.unknown()).optional()] },
    ([name]) => service.init(name),
  )
  handle('query', forStatement, ([sql, params]) => service.query(sql, params))
  handle('write', forStatement, ([sql, params]) => void service.run(sql, params))
  handle('writeStrict', forStatement, ([sql, params]) => void service.run(sql, params))
  handle('run', { from: ['main'], args: [z.string()] }, ([sql]) => void service.run(sql))
  handle('writeBatch', { from: ['main'], args: [z.array(statement).optional()] }, ([statements]) =>
    service.runBatch(statements),
  )
  handle('setDatabaseAside', { from: ['main'], args: [fileName] }, ([name]) => service.setAside(name))
  handle('clearDatabase', { from: ['main'], args: [] }, () => service.clear())
}
