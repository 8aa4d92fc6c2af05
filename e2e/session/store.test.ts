// The addresses of the program's screens, the sign-in that comes before them, and what a session leaves behind.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startSandbox } from '#sandbox/index.ts'
import type { Sandbox } from '#sandbox/types.ts'
import { openProgram, type Program } from '#e2e/program.ts'
import { signIn, signOut, userButton } from '#e2e/signIn.ts'

let sandbox: Sandbox
let program: Program
const open = (path: string) => program.page.goto(new URL(path, program.page.url()).href)
const path = () => {
  const { pathname, search } = new URL(program.page.url())
  return decodeURIComponent(pathname + search)
}

beforeAll(async () => {
  sandbox = await startSandbox()
  program = await openProgram({ sandbox })
})

afterAll(async () => {
  await program.stop()
  await sandbox.close()
})

test.each(['/help/logs', '/', '/voice/voicemails/new', '/nowhere'])(
  'whoever opens %s without a sign-in gets the sign-in page',
  async (address) => {
    await open(address)
    await program.page.locator('#email-input').waitFor()
    expect(path()).toMatch(/^\/login/)
  },
)

test('the sign-in leads back to the page that was asked for, and to the REST API', async () => {
  const { page } = program
  await open('/help/logs')
  await page.locator('#email-input').waitFor()
  expect(path()).toBe('/login?redirect=/help/logs')
  await signIn(page, sandbox)
  await page.waitForURL('**/help/logs')
  await page.getByRole('log').waitFor()
  await page.waitForFunction(() => Object.keys(localStorage).some((key) => key.startsWith('access-token-')))
})

test('whoever signs in next starts afresh', async () => {
  const { page } = program
  const [nora, next] = sandbox.accounts
  await signOut(page)
  await page.locator('#email-input').waitFor()
  expect(path()).toBe('/login')
  // A lost link leaves such an address, with the page of the user who was there.
  await page.evaluate(() => {
    history.pushState(history.state, '', '/login?redirect=/help/logs')
    dispatchEvent(new PopStateEvent('popstate', { state: history.state as unknown }))
  })
  await signIn(page, sandbox, 1)
  await userButton(page, next!.name).waitFor()
  await expect.poll(path).toBe('/voice/call-history/all')
  expect(await userButton(page, nora!.name).count()).toBe(0)
})
