// How long a page waits for the host's answer over the bridge, against the same question over a MessagePort that stays
// in the page.
import { openProgram } from '#e2e/program.ts'
import { ratio, type Figure } from '#bench/figure.ts'

const REQUESTS = 500

export default async function measure(): Promise<Figure[]> {
  const program = await openProgram()
  const { page } = program
  await page.locator('#email-input').waitFor()

  // The loop runs inside the page, so the driver's own journey there isn't counted. Where the
  // bridge is absent, the optional call gives undefined, which is not false either, so the run
  // fails instead of timing nothing.
  const overBridge = () =>
    page.evaluate(async (requests) => {
      const started = performance.now()
      for (let asked = 0; asked < requests; asked++)
        if ((await window.desktopAPI?.getLogVerbose()) !== false) throw new Error('The host gave no answer')
      return performance.now() - started
    }, REQUESTS)

  const overPort = () =>
    page.evaluate(async (requests) => {
      const { port1, port2 } = new MessageChannel()
      // This end sends back whatever it gets, which makes one round trip for a question.
      port2.onmessage = ({ data }: MessageEvent<unknown>) => port2.postMessage(data)
      const ask = () =>
        new Promise((resolve) => {
          // A new question replaces the handler of the last one, which works because the loop
          // waits for one answer before it asks again.
          port1.onmessage = resolve
          port1.postMessage('getLogVerbose')
        })
      const started = performance.now()
      for (let asked = 0; asked < requests; asked++) await ask()
      return performance.now() - started
    }, REQUESTS)

  // A first run that isn't measured, so that one-time costs don't count.
  await overBridge()
  const value = await ratio(7, overBridge, overPort)
  const shell = page.url().startsWith('app:') ? 'Electron' : 'electron-local'
  await program.stop()
  return [
    {
      name: `a request and its answer over the bridge of ${shell}, against a MessagePort in the page`,
      value,
    },
  ]
}
