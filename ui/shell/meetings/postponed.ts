// Meetings to which the user wanted to come while they were in another one. They are called again after it.
import { shallowReactive } from 'vue'
import { onEnd } from '#ui/foundation/endings.ts'
import { engine } from '#ui/state/engines/engines.ts'

/** The postponed calls: an invitation by the meeting's id, a reminder by its key. */
const postponed = shallowReactive(new Set<string>())
onEnd('user', () => postponed.clear())

export const isPostponed = (call: string): boolean =>
  postponed.has(call) && engine('meetingSession').isInMeeting

/** Keeps a call for after the present meeting. Returns false when the user can come now. */
export function postpone(call: string): boolean {
  const { isInMeeting } = engine('meetingSession')
  if (isInMeeting) postponed.add(call)
  else postponed.delete(call)
  return isInMeeting
}
