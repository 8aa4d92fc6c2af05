// Adds the updates of the desktop program to the page.
import { watch } from 'vue'
import { registerEngine } from '#ui/state/engines/engines.ts'
import { store } from '#ui/state/store.ts'
import {
  startQelmUpdatePolling,
  stopQelmUpdatePolling,
  triggerQelmUpdateCheck,
} from '#ui/updates/engine/updateChecks.ts'
import { takeUpdateEvent } from '#ui/updates/engine/updateEvents.ts'

export const updates = {
  stopQelmUpdatePolling,
  takeUpdateEvent,
  triggerQelmUpdateCheck,
}

registerEngine('updates', updates)

// A check names the user, who is known a moment after the sign-in.
watch(
  () => !store.state.socket.userLoggedOut && store.state.currentUser.extension,
  (isKnown) => {
    if (isKnown) startQelmUpdatePolling()
  },
)
