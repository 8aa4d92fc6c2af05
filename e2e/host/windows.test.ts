// The program in real windows, as a user sees it; all other tests run without a display.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openDisplay } from '#e2e/display.ts'
import { openProgram, type Program } from '#e2e/program.ts'

const linux = process.platform === 'linux'
let display: Awaited<ReturnType<typeof openDisplay>>
let program: Program

beforeAll(async () => {
  if (!linux) return
  display = await openDisplay()
  program = await openProgram({ display: display.name })
})

afterAll(async () => {
  if (!linux) return
  await program.stop()
  display.close()
})

test.runIf(linux)('the main window opens at its own size and takes what is typed', async () => {
  const { page } = program
  await page.locator('#email-input').pressSequentially('nora@larkfield.test')
  expect(await page.locator('#email-input').inputValue()).toBe('nora@larkfield.test')
  await expect.poll(() => page.evaluate(() => [window.outerWidth, window.outerHeight])).toEqual([1280, 800])
})
