// Connects to the contact centre's service, which has a link of its own. If that fails, the rest of the session still
// works.
import { logger } from '#ui/foundation/logger.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { store } from '#ui/state/store.ts'

export async function connectAndLoginToOmni(): Promise<void> {
  if (!store.getters.isContactCenterEdition) return
  const token = TokenStorageService.getOmniToken()
  if (token) await engine('contactCentre').connect(store.state.socket.serverIp, token)
  else logger.omni.error('Omni token missing')
}
