// The chat engine's hold on the signed-in user's message store: the sign-in opens it, the end of the session lets it go.
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'

/** Work that has to wait keeps the service that it got at first: a later call may give that of the next user. */
export const database = (): IDatabaseService => DatabaseServiceFactory.get()

/** Once this has resolved, `DatabaseServiceFactory` gives the service of that file and of no other. */
export async function initDatabase(fileName: string): Promise<void> {
  if (DatabaseServiceFactory.dbName !== fileName) DatabaseServiceFactory.disconnect()
  await DatabaseServiceFactory.create(fileName)
}

export function disconnectDatabase(): void {
  DatabaseServiceFactory.disconnect()
}
