// A CSV file of 10 MB on its way to the PBX: the program's upload against a bare `fetch` of the same file.
import assert from 'node:assert/strict'
import { setTimeout as sleep } from 'node:timers/promises'
import type { JSHandle, Page, Request } from 'playwright-core'
import { median, type Figure } from '#bench/figure.ts'
import { csvOf, mainButton, openImport } from '#e2e/contacts/book.ts'
import { loaded, openContacts } from '#e2e/contacts/tables.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'

const ROUNDS = 9
/** Both uploads start on a page at rest: neither shall be slowed by what was drawn or imported before it. */
const SETTLE_MS = 500
/** Few and long, and too long to be kept: the import that follows shall not slow the next round. */
const ROWS = 50
const NOTE_LENGTH = 209_000

/** Made in the page: sending it there would take longer than all uploads. */
const makeFile = (page: Page) =>
  page.evaluateHandle(
    ({ text, length }) => new File([text.replaceAll('#', 'x'.repeat(length))], 'leads.csv'),
    { text: csvOf(ROWS, 'Zeller', '#'), length: NOTE_LENGTH },
  )

/** From the click until the PBX's answer has arrived, by the page's clock. */
async function uploadByThePage(page: Page, file: JSHandle<File>): Promise<{ ms: number; request: Request }> {
  await openImport(page)
  await page.locator('.csv-drop-area').evaluate((area, dropped) => {
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(dropped)
    area.dispatchEvent(new DragEvent('drop', { dataTransfer }))
  }, file)
  await sleep(SETTLE_MS)
  const sent = page.waitForRequest(
    (request) => request.method() === 'POST' && request.url().includes('/csv/upload'),
  )
  const ms = await mainButton(page).evaluate((button: HTMLElement) => {
    const start = performance.now()
    button.click()
    return new Promise<number>((resolve) => {
      new PerformanceObserver((list, observer) => {
        const upload = list.getEntries().find(({ name }) => name.includes('/csv/upload'))
        if (!upload) return
        observer.disconnect()
        resolve(upload.startTime + upload.duration - start)
      }).observe({ type: 'resource' })
    })
  })
  const request = await sent
  assert.partialDeepStrictEqual(await (await request.response())?.json(), { total: ROWS })
  await loaded(page)
  return { ms, request }
}

/** @param isLeaving the page returns from the import to the table meanwhile, as it does during its own upload */
async function uploadBare(
  page: Page,
  file: JSHandle<File>,
  like: Request,
  isLeaving = false,
): Promise<number> {
  const { authorization = '', 'content-type': type = '' } = await like.allHeaders()
  if (isLeaving) await openImport(page)
  await sleep(SETTLE_MS)
  const { ms, answer } = await file.evaluate(
    async (body, { url, headers }) => {
      const start = performance.now()
      const sent = fetch(url, { method: 'POST', headers, body })
      // Cancel, where the import page shows.
      document.querySelector<HTMLElement>('.sub-page .foot button')?.click()
      return { answer: (await (await sent).json()) as unknown, ms: performance.now() - start }
    },
    { url: like.url(), headers: { authorization, 'content-type': type } },
  )
  assert.partialDeepStrictEqual(answer, { total: ROWS })
  await loaded(page)
  return ms
}

export default async function measure(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    const { page } = await stage.client('nora')
    await openContacts(page, 'external')
    const file = await makeFile(page)
    const { request } = await uploadByThePage(page, file)
    const [own, bare, leaving]: [number[], number[], number[]] = [[], [], []]
    for (let round = 0; round < ROUNDS; round++) {
      own.push((await uploadByThePage(page, file)).ms)
      bare.push(await uploadBare(page, file, request))
      leaving.push(await uploadBare(page, file, request, true))
    }
    return [
      { name: 'uploading 10 MB, against a bare fetch', value: median(own) / median(bare), atMost: 1.2 },
      {
        name: 'against a bare fetch during which the table is drawn too',
        value: median(own) / median(leaving),
      },
      { name: 'the bare fetch', value: median(bare), unit: 'ms' },
    ]
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
