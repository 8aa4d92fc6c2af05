// Records a meeting on this computer.
import type { JoinedMeeting } from '#ui/meetings/engine/session/joinedMeeting.ts'

export function join(_meeting: JoinedMeeting): void {}

export async function leave(): Promise<void> {}
