// The program has no media session yet, so nothing offers to join a meeting, or to begin one at once. Whoever builds the
// session takes this condition out, and all that asks for it.
import { engine } from '#ui/state/engines/engines.ts'

export const canJoinMeetings = (): boolean => engine('meetingSession') !== undefined
