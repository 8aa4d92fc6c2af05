// Adds the updates of the desktop program to the page.
import { registerEngine } from '#ui/state/engines/engines.ts'
import {
  startQelmUpdatePolling,
  stopQelmUpdatePolling,
  triggerQelmUpdateCheck,
} from '#ui/updates/engine/updateChecks.ts'
import { takeUpdateEvent } from '#ui/updates/engine/updateEvents.ts'

export const updates = {
  startQelmUpdatePolling,
  stopQelmUpdatePolling,
  takeUpdateEvent,
  triggerQelmUpdateCheck,
}

registerEngine('updates', updates)
