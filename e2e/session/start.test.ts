// The shortest way through the program: it starts, talks to its host, signs in, and leaves nothing behind.
import { execFileSync } from 'node:child_process'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startSandbox } from '#sandbox/index.ts'
import type { Sandbox } from '#sandbox/types.ts'
import { openProgram, type Program } from '#e2e/program.ts'
import { signIn } from '#e2e/signIn.ts'

let sandbox: Sandbox
let program: Program

beforeAll(async () => {
  sandbox = await startSandbox()
  program = await openProgram({ sandbox })
})

afterAll(async () => {
  await program.stop()
  await sandbox.close()
})

test('the sign-in page opens in the chosen theme and language', async () => {
  const { page } = program
  await page.locator('#email-input').waitFor()
  await page.evaluate(() => {
    localStorage.setItem('settings-theme', 'Navy Blue')
    localStorage.setItem('settings-lang', 'de-CH')
  })
  await page.reload()
  await page.locator('body.theme-navyBlue').waitFor()
  expect(await page.locator('html').getAttribute('lang')).toBe('de-CH')
})

test('the page gets a value from the host', async () => {
  const info = await program.page.evaluate(() => window.desktopAPI?.getAppInfo())
  expect(info).toMatchObject({ version: expect.any(String) as string })
})

test('a wrong password is refused in plain words, the right one signs in', async () => {
  const { page } = program
  await page.locator('#email-input').fill(sandbox.accounts[0]!.email)
  await page.locator('#pass-input').fill('not it')
  await page.locator('#pass-input').press('Enter')
  await page.getByRole('alert').waitFor()
  await signIn(page, sandbox)
  await page.getByRole('button', { name: `${sandbox.accounts[0]!.name}, Status und Konto` }).waitFor()
})

test('closing the program leaves no process behind', async () => {
  await program.stop()
  // The browser's helper processes end a moment after it.
  const processes = () => execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' })
  await expect.poll(processes).not.toContain(program.home)
})
