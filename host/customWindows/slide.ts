// Moves a window up or down smoothly.
import type { BrowserWindow } from 'electron'

const STEP_MS = 16

const bezier = (first: number, second: number, at: number) =>
  3 * (1 - at) ** 2 * at * first + 3 * (1 - at) * at ** 2 * second + at ** 3

/** CSS's `cubic-bezier(0.215, 0.61, 0.355, 1)`, with which a toast's card slides in, too. */
function ease(progress: number): number {
  if (progress >= 1) return 1
  let [low, high] = [0, 1]
  while (high - low > 1e-5) {
    const middle = (low + high) / 2
    if (bezier(0.215, 0.355, middle) < progress) low = middle
    else high = middle
  }
  return bezier(0.61, 1, low)
}

const nextSteps = new WeakMap<BrowserWindow, NodeJS.Timeout>()

/** Takes over from a slide that is under way: two at once would make the window tremble. */
export function animateWindowPosition(window: BrowserWindow, targetY: number, duration: number): void {
  clearTimeout(nextSteps.get(window))
  // Place and size are both set each time, since on scaled displays a window grows a little with every plain move.
  const from = window.getBounds()
  const started = Date.now()
  const step = () => {
    if (window.isDestroyed()) return
    const progress = (Date.now() - started) / duration
    window.setBounds({ ...from, y: Math.round(from.y + (targetY - from.y) * ease(progress)) })
    if (progress < 1) nextSteps.set(window, setTimeout(step, STEP_MS))
  }
  step()
}
