// The chat of a meeting, with hands, reactions and photos.
import type { JoinedMeeting } from '#ui/meetings/engine/session/joinedMeeting.ts'

export function join(_meeting: JoinedMeeting): void {}

export async function leave(): Promise<void> {}

/** @param name as "heart" */
export function sendReaction(_name: string): void {}

export function sendRaiseHand(_isRaised: boolean): void {}
