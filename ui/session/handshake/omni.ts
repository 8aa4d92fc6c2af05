// The contact centre has a connection of its own. Without it the rest of the session works all the same.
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
