// How long a page is busy at a stretch.
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'

/** The longest that a timer had to wait which asks again at once: that is a task, with the drawing that follows it. */
export async function longestTask(page: Page, act: () => Promise<unknown>): Promise<number> {
  const watch = await page.evaluateHandle(() => {
    const seen = { longest: 0, last: performance.now(), timer: 0 }
    seen.timer = window.setInterval(() => {
      const now = performance.now()
      Object.assign(seen, { longest: Math.max(seen.longest, now - seen.last), last: now })
    })
    return seen
  })
  await act()
  await sleep(150)
  return watch.evaluate(({ timer, longest }) => {
    clearInterval(timer)
    return longest
  })
}
