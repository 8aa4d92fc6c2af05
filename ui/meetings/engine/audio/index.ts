// The sound of a meeting: a call to its conference.
import type { JoinedMeeting } from '#ui/meetings/engine/session/joinedMeeting.ts'

export function join(_meeting: JoinedMeeting): void {}

export async function leave(): Promise<void> {}

/** Joins the sound, after the user has left it or it has failed. */
export async function joinAudio(): Promise<void> {}

/** The meeting goes on without it. */
export async function leaveAudio(): Promise<void> {}

export async function muteAudio(): Promise<void> {}

export async function unmuteAudio(): Promise<void> {}

/** An id, or an empty one for the system's choice. If it can't be opened the last one goes on. */
export async function setAudioInputDevice(_deviceId: string): Promise<void> {}

export async function setAudioOutputDevice(_deviceId: string): Promise<void> {}

export async function setNoiseSuppression(_isWanted: boolean): Promise<void> {}

/** With true mutes an open microphone, and with false opens it again and has `remoteAudio` play the meeting. */
export function yieldSound(_toCall: boolean): void {}
