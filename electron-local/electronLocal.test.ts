// Runs a small program on this shell and looks at it from outside and from inside its page.
import { spawn, type ChildProcess } from 'node:child_process'
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Browser, type Page } from 'playwright-core'
import { build } from 'vite'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'

interface Bridge {
  echo(...args: unknown[]): Promise<unknown[]>
  open(): Promise<unknown>
  fail(): Promise<unknown>
  push(...args: unknown[]): void
  onPush(callback: (...args: unknown[]) => void): () => void
}
/**
 * Both exist only in the page. The functions given to page.evaluate run there, and see nothing of
 * this module's variables unless these are passed as an argument.
 */
declare const bridge: Bridge
declare const early: string

const folder = mkdtempSync(join(tmpdir(), 'electron-local-'))
const userData = join(folder, 'data')
/**
 * The first entry is the program that the tests share; the last test kills it by this index.
 */
const programs: ChildProcess[] = []
let browser: Browser
let page: Page
/**
 * Gathers what all programs print and is never emptied, so waiting for a text that was printed
 * before succeeds at once.
 */
let output = ''

/**
 * Each start gets the same data folder, so a later one meets the program that runs already.
 */
const start = (...args: string[]) => {
  const child = spawn(process.execPath, [join(folder, 'program.mjs'), userData, ...args], {
    env: { ...process.env, VARNOK_HEADLESS: '1' },
  })
  child.stdout.on('data', (text: Buffer) => (output += text.toString()))
  child.stderr.on('data', (text: Buffer) => (output += text.toString()))
  programs.push(child)
  return child
}

const says = (text: string) => vi.waitFor(() => expect(output).toContain(text))

beforeAll(async () => {
  // Replaces the import of electron by the shell's own module, index.ts for the program and
  // renderer.ts for the preload script. Both builds write into one folder at the same time, so
  // neither may empty it.
  const bundle = (entry: string, electron: string, file: string, format: 'es' | 'cjs') =>
    build({
      configFile: false,
      logLevel: 'warn',
      resolve: { alias: { electron: join(import.meta.dirname, electron) } },
      ssr: { noExternal: true },
      build: {
        ssr: join(import.meta.dirname, 'test', entry),
        outDir: folder,
        emptyOutDir: false,
        rolldownOptions: { output: { format, entryFileNames: file, codeSplitting: false } },
      },
    })
  await Promise.all([
    bundle('program.ts', 'index.ts', 'program.mjs', 'es'),
    bundle('preload.ts', 'renderer.ts', 'preload.cjs', 'cjs'),
  ])
  writeFileSync(join(folder, 'package.json'), '{ "name": "tested", "version": "1.2.3" }')
  // Port 0 lets the browser pick a free one, which it writes into the first line of
  // DevToolsActivePort.
  start('--remote-debugging-port=0')
  await says('ready')
  const [port] = readFileSync(join(userData, 'DevToolsActivePort'), 'utf8').split('\n')
  browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true })
  page = browser.contexts()[0]!.pages()[0]!
})

afterAll(() => {
  for (const program of programs) program.kill('SIGKILL')
  // The browsers of the killed programs may still write files for a moment, which the retries
  // allow for.
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

test('the bridge is there before the first script, and nothing else of its world is', async () => {
  const seen = await page.evaluate(() => [
    early,
    'toHost' in window,
    'fromHost' in window,
    'process' in window,
  ])
  expect(seen).toEqual(['object', false, false, false])
  const inFrame = await page.evaluate(async () => {
    const frame = Object.assign(document.createElement('iframe'), { src: '/frame' })
    document.body.append(frame)
    // The handler may follow the append, since the frame's load event comes in a later task.
    await new Promise((resolve) => (frame.onload = resolve))
    return [frame.contentDocument?.title, 'bridge' in (frame.contentWindow ?? {})]
  })
  expect(inFrame).toEqual(['page', false])
})

test('what JSON can’t say comes back unharmed, also when it is long', async () => {
  const same = await page.evaluate(async () => {
    // The pattern doesn't line up with blocks of a power of two: byte 256 is 5, not 0, so a block
    // that is lost, doubled or swapped shows.
    const bytes = new Uint8Array(1_000_000).map((_, index) => index % 251)
    const [origin, missing, big, date, nested, back] = await bridge.echo(
      undefined,
      2n ** 63n,
      new Date(5),
      { list: [{ bytes: bytes.subarray(3, 6) }], none: null },
      bytes,
    )
    const inner = (nested as { list: { bytes: Uint8Array }[] }).list[0]?.bytes
    // Compared inside the page, so that only booleans have to cross Playwright's own
    // serialization.
    return [
      origin === 'app://main',
      missing === undefined,
      big === 2n ** 63n,
      date instanceof Date && date.getTime() === 5,
      inner instanceof Uint8Array && inner.join() === '3,4,5',
      (back as Uint8Array).every((value, index) => value === bytes[index]),
    ]
  })
  expect(same).toEqual([true, true, true, true, true, true])
})

test('bytes keep their kind', async () => {
  const kinds = await page.evaluate(async () => {
    // The empty place skips the origin, which echo returns ahead of its arguments. 0.5 and 2 are
    // exact in 32 bits, so they join without rounding.
    const [, buffer, samples] = await bridge.echo(new ArrayBuffer(3), new Float32Array([0.5, 2]))
    return [
      buffer instanceof ArrayBuffer && buffer.byteLength,
      samples instanceof Float32Array && samples.join(),
    ]
  })
  expect(kinds).toEqual([3, '0.5,2'])
})

test('messages keep their order though long ones take longer', async () => {
  const order = await page.evaluate(
    () =>
      new Promise((resolve) => {
        // The lengths tell the messages apart: were the long one overtaken by the rest, this would
        // read 1, 2, 3, 300000.
        const got: number[] = []
        const stop = bridge.onPush((text) => {
          got.push((text as string).length)
          if (got.length === 4) {
            stop()
            resolve(got)
          }
        })
        for (const length of [1, 300_000, 2, 3]) bridge.push('x'.repeat(length))
      }),
  )
  expect(order).toEqual([1, 300_000, 2, 3])
})

test('a failing handler rejects, and what can’t be cloned is refused as in Electron', async () => {
  await expect(page.evaluate(() => bridge.fail())).rejects.toThrow('on purpose')
  // What Vue makes reactive is a proxy.
  await expect(page.evaluate(() => bridge.echo(new Proxy({}, {})))).rejects.toThrow('could not be cloned')
})

test('pages load addresses of other schemes, and only through the program', async () => {
  const load = (address: string) =>
    page.evaluate(async (src) => {
      const image = Object.assign(new Image(), { src })
      // Rejects when the picture can't be loaded, which the last expectation of this test relies
      // on.
      await image.decode()
      return image.width
    }, address)
  expect(await load('picture://any/17')).toBe(17)
  expect(await page.evaluate(async () => (await fetch('picture://any/17')).text())).toContain('width="17"')
  await expect(load('http://any.picture.localhost/17')).rejects.toThrow()
})

test('links that lead outside reach the program and open nothing here', async () => {
  await page.evaluate(() => void window.open('https://elsewhere.example/new'))
  await says('opens https://elsewhere.example/new')
  // Setting the address may tear down the page's script context before evaluate has its answer;
  // that rejection is no failure here.
  await page.evaluate(() => (location.href = 'https://elsewhere.example/away')).catch(() => undefined)
  await says('leaves for https://elsewhere.example/away')
  expect(await page.evaluate(() => location.href)).toBe('http://main.localhost/')
  expect(browser.contexts()[0]?.pages()).toHaveLength(1)
})

test('a second window has a size and a bridge of its own, and may close alone', async () => {
  await page.evaluate(() => bridge.open())
  const second = browser.contexts()[0]!.pages()[1]!
  expect(await second.evaluate(async () => [outerWidth, await bridge.echo(1)])).toEqual([
    500,
    ['app://main', 1],
  ])
  await second.close()
  await says('the second window closed')
  expect(await page.evaluate(() => bridge.echo(2))).toEqual(['app://main', 2])
})

test('a second start hands its arguments over and ends', async () => {
  const second = start('a link')
  await says('later start a link')
  // exitCode is null while the process runs, and stays so if a signal ends it.
  await vi.waitFor(() => expect(second.exitCode).toBe(0))
})

test.runIf(existsSync('/proc/self/cmdline'))(
  'the browser doesn’t outlive a program that is killed',
  async () => {
    // Looks for the switch and not the bare folder, since the program itself has the folder among
    // its arguments, too.
    const processes = () =>
      readdirSync('/proc')
        .filter((name) => /^\d+$/.test(name))
        .filter((id) => {
          try {
            return readFileSync(`/proc/${id}/cmdline`, 'utf8').includes(`--user-data-dir=${userData}`)
          } catch {
            // A process may end between the listing and the reading.
            return false
          }
        })
    // Without this the last check would also pass if the search found nothing from the start.
    expect(processes()).not.toHaveLength(0)
    // SIGKILL leaves the program no chance to close the browser, which has to end without being
    // told. The shared page is gone after this, so tests that use it have to come before.
    programs[0]!.kill('SIGKILL')
    await vi.waitFor(() => expect(processes()).toHaveLength(0))
  },
)
