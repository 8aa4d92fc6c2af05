// The sound of a meeting: a call to its conference.
import type { JoinedMeeting } from '#ui/meetings/engine/session/joinedMeeting.ts'

export function join(_meeting: JoinedMeeting): void {}

export async function leave(): Promise<void> {}
