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

/** The user starts a sign-in: nothing that ended an earlier one stands against it. */
export function allowSignIn(): void {
  suppressed = false
  displaced = false
}
