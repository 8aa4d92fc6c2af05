// Shared screens of a meeting, and controlling them from afar.
import type { JoinedMeeting } from '#ui/meetings/engine/session/joinedMeeting.ts'

export function join(_meeting: JoinedMeeting): void {}

export async function leave(): Promise<void> {}

/** Lists the windows and screens for the dialog in which the user chooses one; only the desktop program has them. */
export async function startCapture(): Promise<void> {}

/** Shares what the user has chosen; a browser asks by itself. */
export async function startPresenter(): Promise<void> {}

/** Shows something else in the running share. */
export async function switchShare(): Promise<void> {}

export async function stopPresenter(): Promise<void> {}

export function setScreenSharingPaused(_isPaused: boolean): void {}

export function askForRemoteControl(): void {}
