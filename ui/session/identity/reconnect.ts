// Whether the page may sign in again by itself. Lives as long as the page.

let suppressed = false
let displaced = false

/** False after the user signed out or cancelled a sign-in. */
export const shouldReconnect = (): boolean => !suppressed

export function setDontReconnect(): void {
  suppressed = true
}

export function clearDontReconnect(): void {
  suppressed = false
}

/** A newer browser tab has taken over the session. */
export const wasDisplacedByNewerSession = (): boolean => displaced

export function setDisplacedByNewerSession(): void {
  displaced = true
}

/** Called when the user starts a sign-in: whatever ended an earlier one no longer stands against it. */
export function allowSignIn(): void {
  suppressed = false
  displaced = false
}
