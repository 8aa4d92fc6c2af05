// The `test` of journeys: `test('…', async ({ stage }) => …)` gets a stage of its own, which is cleared afterwards.
import { afterAll, test as plainTest } from 'vitest'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'

afterAll(closeSharedBrowser)

export const test = plainTest.extend('stage', async ({ task }, { onCleanup }) => {
  const said: string[] = []
  const stage = await Stage.open({ log: (line) => said.push(line) })
  onCleanup(async () => {
    if (task.result?.state === 'fail') {
      const shown = await stage.describe()
      console.error(`The sandbox said:\n${said.join('\n')}\n\nThe windows showed:\n${shown.join('\n\n')}`)
    }
    await stage.close()
  })
  return stage
})
