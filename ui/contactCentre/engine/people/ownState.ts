// The state of the agent who works here, as far as somebody can tell it just now. The PBX knows whether they are logged in, and
// only the contact centre's service whether they pause.
import { useOmniStore } from '#ui/contactCentre/engine/omniStore.ts'
import { useAgentsStore } from '#ui/contactCentre/engine/people/agentsStore.ts'

export type OwnState = 'online' | 'paused' | 'offline' | 'logged-in' | 'unknown'

export function ownState(): OwnState {
  const { currentAgent, ownExtension } = useAgentsStore()
  if (useOmniStore().isConnected && currentAgent) {
    if (currentAgent.isPaused) return 'paused'
    return currentAgent.isOnline ? 'online' : 'offline'
  }
  if (ownExtension === undefined) return 'unknown'
  return ownExtension ? 'logged-in' : 'offline'
}
