// Tells the user what a lost link has ended on their own side, such as their shared screen. Whoever presents may be
// looking at another window.
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { engine, isLoaded } from '#ui/state/engines/engines.ts'

/** @param signal of the meeting: the notice goes when the meeting ends */
export function tellLoss(key: MessageKey, signal: AbortSignal): void {
  const isSeen = document.hasFocus()
  const id = toast.warning(t(key), { id: key, timeout: isSeen ? 8000 : Infinity })
  signal.addEventListener('abort', () => toast.dismiss(id))
  // A guest's page has no notifications.
  if (!isSeen && isLoaded('notifications')) engine('notifications').notifyMeetingTrouble(t(key))
}
