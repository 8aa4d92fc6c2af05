// From a click on a conversation until its newest message is painted. Each is opened for the first time since the start.
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { CHATS } from '#bench/day/workplace.ts'
import { median, percentile95, type Figure } from '#bench/figure.ts'
import { row } from '#e2e/chat/steps.ts'

const CLICKS = 100
const FRAME_MS = 1000 / 60

/** Milliseconds from the next click to the end of the first frame that has the message in view. */
function watchFor(messageId: string): { took: Promise<number> } {
  const { promise: took, resolve, reject } = Promise.withResolvers<number>()
  function isInView(): boolean {
    const view = document.querySelector('#chat-messages-list')?.getBoundingClientRect()
    const message = document.querySelector(`#chat-messages-list [data-message-id="${messageId}"]`)
    if (!view || !message?.checkVisibility({ opacityProperty: true, visibilityProperty: true })) return false
    const { top, bottom } = message.getBoundingClientRect()
    return top < view.bottom && bottom > view.top
  }
  function lookFrom(clicked: number): void {
    // The observer that is made last is called last before the paint, after the list's own corrections.
    const beforePaint = new ResizeObserver(() => {
      beforePaint.disconnect()
      if (isInView())
        void scheduler.postTask(() => resolve(performance.now() - clicked), { priority: 'user-blocking' })
      else if (performance.now() - clicked > 10_000) reject(new Error(`${messageId} never showed`))
      else lookFrom(clicked)
    })
    requestAnimationFrame(() => beforePaint.observe(document.documentElement))
  }
  addEventListener('click', ({ timeStamp }) => lookFrom(timeStamp), { capture: true, once: true })
  return { took }
}

async function click(page: Page, group: number): Promise<number> {
  const name = row(page, `Group ${group}`).locator('.row-name')
  await name.evaluate((element) => element.scrollIntoView({ block: 'center' }))
  await name.hover()
  const watch = await page.evaluateHandle(watchFor, `group-${group}-100`)
  await page.mouse.down()
  await sleep(50)
  await page.mouse.up()
  // Asking sooner would be work for the page while it is timed.
  await sleep(150)
  return watch.evaluate(({ took }) => took)
}

export async function clicks(page: Page): Promise<Figure[]> {
  const frames: number[] = []
  for (let back = 1; back <= CLICKS; back++) frames.push((await click(page, CHATS - back)) / FRAME_MS)
  return [
    {
      name: 'click on a conversation to its painted messages, 95th percentile',
      value: percentile95(frames),
      unit: 'frames',
      atMost: 3,
    },
    { name: 'the same, median', value: median(frames), unit: 'frames' },
  ]
}
