// Receives the pictures of the others in a meeting, and sends the user's own.
import type { JoinedMeeting } from '#ui/meetings/engine/session/joinedMeeting.ts'

export function join(_meeting: JoinedMeeting): void {}

export async function leave(): Promise<void> {}
