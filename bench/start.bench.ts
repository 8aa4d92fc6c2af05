// How long a user waits for the sign-in page, against the time in which the same browser shows an empty window.
import { openProgram } from '#e2e/program.ts'
import { timeOfEmptyWindow } from '#bench/emptyWindow.ts'
import { ratio, type Figure } from '#bench/figure.ts'

async function signInPage(): Promise<number> {
  const started = performance.now()
  const program = await openProgram()
  await program.page.locator('input[type=email], #email-input').first().waitFor()
  const took = performance.now() - started
  await program.stop()
  return took
}

export default async function measure(): Promise<Figure[]> {
  return [
    {
      name: 'start to a usable sign-in page',
      value: await ratio(5, signInPage, timeOfEmptyWindow),
      atMost: 2,
    },
  ]
}
