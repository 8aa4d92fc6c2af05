// Records a meeting on this computer.
import type { JoinedMeeting } from '#ui/meetings/engine/session/joinedMeeting.ts'

export function join(_meeting: JoinedMeeting): void {}

export async function leave(): Promise<void> {}

export async function startRecording(_options: { audio: boolean }): Promise<void> {}

/** Saves it, too. */
export async function stopRecording(): Promise<void> {}

export function setRecordingPaused(_isPaused: boolean): void {}
