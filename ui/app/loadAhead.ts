// Who comes with a token is signed in a moment later. The way to the server, the user's stored chats and what the
// session needs are made ready side by side, and not one after another once the server has answered.
import { screens } from '#ui/app/router/screens.ts'
import { isDesktop } from '#ui/foundation/desktop.ts'
import { buildWsUrl } from '#ui/foundation/signIn/hosts.ts'
import { loginActor } from '#ui/login/engine/loginActor.ts'
import { userIdOf } from '#ui/session/identity/accounts.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'
import { openAhead } from '#ui/session/link/link.ts'
import { engine, loadEngines } from '#ui/state/engines/engines.ts'
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'

const FIRST_SCREENS = ['HOME', 'HOME_VOICE', 'VOICE_CALL_HISTORY_ALL', 'GROUP_CHAT_DETAIL'] as const

/** Reads the chats of the selected account, whose the stored tokens are. */
async function readChats(): Promise<void> {
  const { userAccount } = loginActor.getSnapshot().context
  const userId = userAccount && userIdOf(userAccount)
  // In a browser another tab may be writing to the file.
  if (!userId || !isDesktop) return
  const [database] = await Promise.all([DatabaseServiceFactory.openAhead(`${userId}.db`), loadEngines()])
  engine('chat').readStoredAhead(database)
}

async function load(): Promise<void> {
  // The steps of the sign-in load first, since the server can answer while the page reads the rest.
  await import('#ui/login/engine/steps.ts')
  await loadEngines()
  await Promise.all(FIRST_SCREENS.map((name) => (screens[name] as () => Promise<unknown>)()))
}

export function loadAheadOfSignIn(): void {
  if (!(TokenStorageService.getProxyToken() ?? TokenStorageService.getSSOToken())) return
  const host = loginActor.getSnapshot().context.userAccount?.host
  if (host) openAhead(buildWsUrl(host))
  // A failure is told by whoever needs the file.
  for (const work of [readChats, load]) work().catch(() => undefined)
}
