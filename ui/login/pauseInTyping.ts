// Whoever is interrupted by the end of a session types on for a moment, and the rest of their sentence is no password.

const PAUSE_MS = 1000

let lastLetter = -Infinity
window.addEventListener(
  'keydown',
  (event: Event) => {
    // Browsers that fill in a form send such events without a key.
    if (event instanceof KeyboardEvent && event.key.length === 1) lastLetter = performance.now()
  },
  { capture: true },
)

export async function pauseInTyping(): Promise<void> {
  for (;;) {
    const left = lastLetter + PAUSE_MS - performance.now()
    if (left <= 0) return
    await new Promise((resolve) => setTimeout(resolve, left))
  }
}
