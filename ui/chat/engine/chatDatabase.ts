// The chat engine's hold on the signed-in user's message store: the sign-in opens it, the end of the session lets it go.
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'

/** Work that waits keeps the service that it began with: a later call may give the next user's. */
export const database = (): IDatabaseService => DatabaseServiceFactory.get()

/** Once this has resolved, `DatabaseServiceFactory` gives the service of that file and of no other. */
export async function initDatabase(fileName: string): Promise<void> {
  if (DatabaseServiceFactory.dbName !== fileName) DatabaseServiceFactory.disconnect()
  await DatabaseServiceFactory.create(fileName)
}

export function disconnectDatabase(): void {
  DatabaseServiceFactory.disconnect()
}
