// Whether the contact-centre service can be reached.
import { defineStore } from 'pinia'
import { OmniConnectionState } from '#ui/contactCentre/engine/client/omniSocket.ts'

export const useOmniStore = defineStore('omni', {
  ends: 'link',
  state: (): { clientConnectionState: OmniConnectionState; isLoggedIn: boolean; isRefused: boolean } => ({
    clientConnectionState: OmniConnectionState.DISCONNECTED,
    /** The conversations were there once in this session. What the user reads and writes outlasts a lost connection. */
    isLoggedIn: false,
    /** It doesn't take this sign-in, so no more tries follow. */
    isRefused: false,
  }),
  getters: {
    isConnected: ({ clientConnectionState }) => clientConnectionState === OmniConnectionState.CONNECTED,
    /** The last try has failed. */
    isOutOfReach: ({ clientConnectionState }) =>
      clientConnectionState === OmniConnectionState.PENDING_RECONNECTION,
  },
})
