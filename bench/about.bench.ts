// How soon the About window is drawn, and whether large attachments hold up the feedback form.
import assert from 'node:assert/strict'
import { copyFileSync, mkdtempSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ratio, type Figure } from '#bench/figure.ts'
import { openFullForm } from '#e2e/about/steps.ts'
import { Stage } from '#e2e/stage.ts'

const ABOUT_PAGE = join(import.meta.dirname, '../dist/pages/about.html')
const FILM = join(import.meta.dirname, '../sandbox/files/demo/pier.webm')
const FILM_BYTES = 200 * 1024 * 1024

/** Opens the About window, and for comparison the same window with a page that holds one dot. */
async function aboutWindow(stage: Stage): Promise<number> {
  const program = await stage.program()
  await program.page.locator('#pass-input').waitFor()
  // The hidden call stack has to be there already, or it would be taken for the window that opens next.
  await program.window('callStack')

  async function open(drawn: string): Promise<number> {
    const opened = program.page.context().waitForEvent('page')
    const started = performance.now()
    await program.desktop.click('application', 'Help', 'About Varnok Zave')
    const page = await opened
    await page.waitForFunction((selector) => document.querySelector(selector), drawn)
    await page.evaluate(() => new Promise((drew) => requestAnimationFrame(drew)))
    const took = performance.now() - started
    assert.equal((await page.locator('body').innerText()).includes('Operating System'), drawn === 'dl')
    await page.close()
    while ((await program.desktop.readWindows('about')).length > 0);
    return took
  }

  const page = readFileSync(ABOUT_PAGE)
  async function openEmpty(): Promise<number> {
    writeFileSync(ABOUT_PAGE, '<!doctype html><body id="empty">.')
    try {
      return await open('#empty')
    } finally {
      writeFileSync(ABOUT_PAGE, page)
    }
  }
  return ratio(7, () => open('dl'), openEmpty)
}

async function longestTaskWhileAttaching(stage: Stage): Promise<number> {
  const folder = mkdtempSync(join(tmpdir(), 'varnok-films-'))
  const films = [1, 2, 3, 4].map((number) => join(folder, `${number}.webm`))
  for (const film of films) {
    copyFileSync(FILM, film)
    truncateSync(film, FILM_BYTES)
  }
  try {
    const page = await openFullForm(stage)
    await page.locator('.uploader').waitFor()
    const tasks = await page.evaluateHandle(async () => {
      await new Promise((idle) => requestIdleCallback(idle, { timeout: 1000 }))
      const durations: number[] = []
      new PerformanceObserver((list) =>
        durations.push(...list.getEntries().map(({ duration }) => duration)),
      ).observe({ type: 'longtask' })
      return durations
    })
    // Playwright would send the files' content to a browser that it hasn't started itself.
    const devtools = await page.context().newCDPSession(page)
    const expression = "document.querySelector('.uploader input')"
    const { objectId } = (await devtools.send('Runtime.evaluate', { expression })).result
    await devtools.send('DOM.setFileInputFiles', { objectId, files: films })
    await page.waitForFunction(
      () => [...document.querySelectorAll('video')].filter(({ videoWidth }) => videoWidth > 0).length === 4,
    )
    // A long task is reported only after its end, so this waits until the page is idle.
    await page.evaluate(() => new Promise((idle) => requestIdleCallback(idle, { timeout: 1000 })))
    return Math.max(0, ...(await tasks.jsonValue()))
  } finally {
    rmSync(folder, { recursive: true })
  }
}

export default async function measure(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    return [
      {
        name: 'the About window drawn, against an empty window',
        value: await aboutWindow(stage),
        atMost: 1.5,
      },
      {
        name: 'longest task while four films of 200 MB are attached (0: none of 50 ms)',
        value: await longestTaskWhileAttaching(stage),
        unit: 'ms',
        atMost: 50,
      },
    ]
  } finally {
    await stage.close()
  }
}
