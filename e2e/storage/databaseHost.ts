// The database members of `desktopAPI` without the program: the host's own executor runs in this process.
import { DatabaseService } from '#host/services/database/databaseService.ts'
import type { DatabaseHost } from '#ui/storage/desktopSQLiteDatabaseService.ts'

export type DatabaseMembers = DatabaseHost

/** Runs a statement at once, as the host does. An error that it throws rejects the promise. */
const answer = <Result>(run: () => Result): Promise<Result> => new Promise((resolve) => resolve(run()))

export function databaseHost(folder: string): DatabaseMembers {
  const service = new DatabaseService(folder)
  return {
    connectDatabase: (name) => answer(() => service.init(name)),
    query: (sql, params) => answer(() => service.query(sql, params)),
    write: (sql, params) => answer(() => void service.run(sql, params)),
    writeBatch: (statements) => answer(() => service.runBatch(statements)),
    setDatabaseAside: (name) => answer(() => service.setAside(name)),
    clearDatabase: () => answer(() => service.clear()),
  }
}
