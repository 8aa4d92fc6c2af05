// Runs a function in a page without Playwright, which has the page copy all that comes over the network: with
// a large company's directory that takes longer than many things that are measured.
import { once } from 'node:events'
import { setTimeout as wait } from 'node:timers/promises'

interface Target {
  type: string
  url: string
  webSocketDebuggerUrl: string
}

async function findPage(port: string, address: RegExp): Promise<Target> {
  for (;;) {
    const answer = await fetch(`http://127.0.0.1:${port}/json/list`)
    const page = ((await answer.json()) as Target[]).find(
      ({ type, url }) => type === 'page' && address.test(url),
    )
    if (page) return page
    await wait(10)
  }
}

/** Fits the address of the main window's page. */
export const MAIN_PAGE = /^(app:\/\/webapp|http:\/\/webapp\.localhost)\/(?!.*\.html)/

/** Runs functions in the page with that address, one after the other, and resolves when they are done. */
export async function runInPage(port: string, address: RegExp, ...steps: (() => unknown)[]): Promise<void> {
  const socket = new WebSocket((await findPage(port, address)).webSocketDebuggerUrl)
  await once(socket, 'open')
  const expression = `(async () => { ${steps.map((step) => `await (${String(step)})()`).join('; ')} })()`
  socket.send(
    JSON.stringify({ id: 1, method: 'Runtime.evaluate', params: { expression, awaitPromise: true } }),
  )
  const [{ data }] = (await once(socket, 'message')) as [MessageEvent<string>]
  socket.close()
  const { result } = JSON.parse(data) as { result?: { exceptionDetails?: unknown } }
  if (!result || result.exceptionDetails) throw new Error(`The page has failed: ${data}`)
}
