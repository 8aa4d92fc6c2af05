// Who comes with a token is signed in a moment later. What the session needs loads while the server is asked, and not
// file after file once it has answered.
import { screens } from '#ui/app/router/screens.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'
import { loadEngines } from '#ui/state/engines/engines.ts'

const FIRST_SCREENS = ['HOME', 'HOME_VOICE', 'VOICE_CALL_HISTORY_ALL', 'GROUP_CHAT_DETAIL'] as const

async function load(): Promise<void> {
  // First, since the server can answer while the page reads the rest.
  await import('#ui/login/engine/steps.ts')
  await loadEngines()
  await Promise.all(FIRST_SCREENS.map((name) => (screens[name] as () => Promise<unknown>)()))
}

export function loadAheadOfSignIn(): void {
  // A failure is told by whoever needs the file.
  if (TokenStorageService.getProxyToken() ?? TokenStorageService.getSSOToken()) load().catch(() => undefined)
}
