// The end-user agreement, which has to be accepted before the main window opens.
import { expect, onTestFinished, test } from 'vitest'
import { violations } from '#e2e/axe.ts'
import { clickToClose, openProgram } from '#e2e/program.ts'

const text = `**Terms** <i>as text</i>${'\n\nOne more paragraph.'.repeat(60)}`

async function start(agreement: string, firstWindow?: 'eula', home?: string) {
  const program = await openProgram({ env: { BRAND_EULA: agreement }, firstWindow, home })
  onTestFinished(() => program.stop())
  return program
}

test('the agreement is accepted after scrolling, once for each wording; declining quits', async () => {
  const first = await start(text, 'eula')
  const accept = first.page.getByRole('button', { name: 'Accept' })
  await first.page.getByText('<i>as text</i>').waitFor()
  expect(await accept.isDisabled()).toBe(true)
  expect(await violations(first.page)).toEqual([])
  await first.page.keyboard.press('End')
  await clickToClose(accept)
  await (await first.window('main')).locator('#pass-input').waitFor()
  await first.stop({ keepHome: true })

  const second = await start(text, undefined, first.home)
  await second.page.locator('#pass-input').waitFor()
  await second.stop({ keepHome: true })

  const third = await start(`${text}!`, 'eula', first.home)
  await clickToClose(third.page.getByRole('button', { name: 'Decline' }))
  expect(await third.exited).toBe(0)
})
