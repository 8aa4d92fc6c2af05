// Shared screens of a meeting, and controlling them from afar.
import type { JoinedMeeting } from '#ui/meetings/engine/session/joinedMeeting.ts'

export function join(_meeting: JoinedMeeting): void {}

export async function leave(): Promise<void> {}
