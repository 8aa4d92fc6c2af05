// Says what a lost link has ended on the user's own side. Whoever presents may be looking at another window.
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { engine, isLoaded } from '#ui/state/engines/engines.ts'
import { store } from '#ui/state/store.ts'

/** @param signal of the meeting, with which the news gets old */
export function tellLoss(key: MessageKey, signal: AbortSignal): void {
  const { tabFocused } = store.state
  const id = toast.warning(t(key), { id: key, timeout: tabFocused ? 8000 : Infinity })
  signal.addEventListener('abort', () => toast.dismiss(id))
  // A guest's page has none.
  if (!tabFocused && isLoaded('notifications')) engine('notifications').notifyMeetingTrouble(t(key))
}
