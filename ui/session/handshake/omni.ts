// The contact centre has a connection of its own. Without it the rest of the session works all the same.
import { logger } from '#ui/foundation/logger.ts'
import { store } from '#ui/state/store.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { currentLink } from '#ui/session/link/link.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'

export async function connectAndLoginToOmni(): Promise<void> {
  const omni = store.getters.isContactCenterEdition ? engine('omni') : undefined
  if (!omni) return
  const link = currentLink()
  const hasEnded = () => link !== currentLink()
  omni.setIsLoggedIn(false)
  try {
    omni.init()
    const domain = store.state.socket.serverIp
    await omni.connect({ domain, token: TokenStorageService.getOmniToken() ?? '' })
    if (hasEnded()) return
    await omni.login()
    if (!hasEnded()) omni.setIsLoggedIn(true)
  } catch (error) {
    // What a later session has made of the connection is not ours to change.
    if (hasEnded()) return
    logger.omni.error('Error connecting to Omni:', { error: String(error) })
    omni.setDisconnected()
  }
}
