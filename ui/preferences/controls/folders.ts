// What the pages ask the host about folders. An answer that comes after a sign-out counts as none.
import type { DownloadSettings } from '#host/types/data.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { session } from '#ui/state/session/session.ts'

async function forThisUser<Answer>(question: Promise<Answer> | undefined): Promise<Answer | undefined> {
  const userId = session.currentUserId
  const answer = await question
  return userId === session.currentUserId ? answer : undefined
}

export const askForDownloadSettings = (): Promise<DownloadSettings | undefined> =>
  forThisUser(desktopAPI?.getDownloadSettings())

/** Returns nothing when the user cancels. */
export async function chooseFolder(title: string, defaultPath: string): Promise<string | undefined> {
  const choice = await forThisUser(
    desktopAPI?.openDialog({ title, defaultPath, properties: ['openDirectory'] }),
  )
  return choice?.canceled ? undefined : choice?.filePaths[0]
}
