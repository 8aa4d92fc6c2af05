// A CSV file of 10 MB on its way to the PBX: the program's upload against a bare `fetch` of the same file.
import assert from 'node:assert/strict'
import { setTimeout as sleep } from 'node:timers/promises'
import type { JSHandle, Page, Request as Sent } from 'playwright-core'
import { median, type Figure } from '#bench/figure.ts'
import { BOOK, mainButton, openImport } from '#e2e/contacts/book.ts'
import { loaded, openContacts } from '#e2e/contacts/tables.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'

const ROUNDS = 30
const SIZE = 10 * 1024 * 1024
/** Both uploads start on a page at rest: neither shall be slowed by what was drawn before it. */
const SETTLE_MS = 500
const UPLOAD_PATH = `${BOOK}/csv/upload`

declare global {
  /** When the answer to the next upload has arrived, by the page's clock. */
  var uploadAnswered: () => Promise<number>
}

function installClock(path: string): void {
  globalThis.uploadAnswered = () =>
    new Promise((resolve) => {
      new PerformanceObserver((list, observer) => {
        const upload = list.getEntries().find(({ name }) => name.includes(path))
        if (!upload) return
        observer.disconnect()
        resolve(upload.startTime + upload.duration)
      }).observe({ type: 'resource' })
    })
}

async function uploadByThePage(page: Page, file: JSHandle<File>): Promise<number> {
  await openImport(page)
  await page.locator('.csv-drop-area').evaluate((area, dropped) => {
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(dropped)
    area.dispatchEvent(new DragEvent('drop', { dataTransfer }))
  }, file)
  await sleep(SETTLE_MS)
  const ms = await mainButton(page).evaluate(async (button: HTMLElement) => {
    const start = performance.now()
    button.click()
    return (await uploadAnswered()) - start
  })
  await loaded(page)
  return ms
}

async function uploadBare(file: JSHandle<File>, like: Sent): Promise<number> {
  const { authorization = '', 'content-type': type = '' } = await like.allHeaders()
  await sleep(SETTLE_MS)
  return file.evaluate(
    async (body, { url, headers }) => {
      const start = performance.now()
      void fetch(url, { method: 'POST', headers, body }).then((answer) => answer.text())
      return (await uploadAnswered()) - start
    },
    { url: like.url(), headers: { authorization, 'content-type': type } },
  )
}

export default async function measure(): Promise<Figure[]> {
  let received = 0
  // The bytes are only counted: a real import would compete with the next upload for the processor. The job that the
  // answer names has long ended.
  const count = async ({ body }: Request) => {
    received = 0
    for await (const chunk of body ?? []) received += chunk.length
    return Response.json({ id: 1, total: 1 })
  }
  const stage = await Stage.open({ services: [() => ({ web: { [UPLOAD_PATH]: count } })] })
  try {
    const { page } = await stage.client('nora')
    await openContacts(page, 'external')
    await page.evaluate(installClock, UPLOAD_PATH)
    // The file is made in the page: sending it there would take longer than all uploads.
    const file = await page.evaluateHandle((size) => new File([new Uint8Array(size)], 'leads.csv'), SIZE)
    const sent = page.waitForRequest((request) => request.url().includes(UPLOAD_PATH))
    await uploadByThePage(page, file)
    const like = await sent

    const own: number[] = []
    const bare: number[] = []
    const ways = [
      async () => own.push(await uploadByThePage(page, file)),
      async () => bare.push(await uploadBare(file, like)),
    ]
    for (let round = 0; round < ROUNDS; round++) {
      // What one upload leaves to be tidied up slows down the next, so the two ways take turns at being first.
      for (const upload of round % 2 ? ways : ways.toReversed()) {
        await upload()
        assert.equal(received, SIZE)
      }
    }
    return [
      { name: 'uploading 10 MB, against a bare fetch', value: median(own) / median(bare), atMost: 1.2 },
      { name: 'the bare fetch', value: median(bare), unit: 'ms' },
    ]
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
