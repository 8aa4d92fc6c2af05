// Catches what shows only for a moment. The page watches for it itself, since a look from the test could come too late.
import type { Page } from 'playwright-core'

/** Watches the page from the call on, and gives a function that resolves with the text of the first element to match. */
export async function watchFor(page: Page, selector: string): Promise<() => Promise<string>> {
  const watch = await page.evaluateHandle((wanted) => {
    const seen = new Promise<string>((resolve) => {
      new MutationObserver((_, observer) => {
        const found = document.querySelector(wanted)
        if (!found) return
        observer.disconnect()
        resolve(found.textContent)
      }).observe(document, { subtree: true, childList: true, attributes: true })
    })
    return { seen }
  }, selector)
  return () => watch.evaluate(({ seen }) => seen)
}
