// The running program on a bad link, and what it leaves behind when its user has signed out.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startSandbox } from '#sandbox/index.ts'
import type { Sandbox } from '#sandbox/types.ts'
import { openProgram, type Program } from '#e2e/program.ts'
import { filesWith } from '#e2e/secrets.ts'
import { signIn, signOut, userButton } from '#e2e/signIn.ts'

const [email, name] = ['nora@larkfield.test', 'Nora Lindqvist']
let sandbox: Sandbox
let program: Program
/** The texts that may be in no file once the user has signed out. */
const secrets = ['"password":"larkfield"', btoa('larkfield')]

beforeAll(async () => {
  sandbox = await startSandbox()
  program = await openProgram({ sandbox })
  const { page } = program
  await page.evaluate(() => localStorage.setItem('log-verbose', 'true'))
  await page.reload()
  page.on('websocket', (socket) =>
    socket.on('framereceived', ({ payload }) => {
      secrets.push(...(String(payload).match(/[\da-f]{64,}/g) ?? []))
    }),
  )
  await signIn(page, sandbox)
})
afterAll(async () => {
  await program.stop()
  await sandbox.close()
})

test.each<[string, () => unknown]>([
  ['a link that is cut', () => sandbox.control.disconnect(email)],
  [
    'a server that restarts under a press of Escape',
    async () => {
      sandbox.control.restart(1000)
      await program.page.getByText('Reconnecting').waitFor()
      await program.page.keyboard.press('Escape')
    },
  ],
])('%s comes back without the user', async (_, fail) => {
  const { page } = program
  const works = async () => {
    await userButton(page, name).waitFor()
  }
  await works()
  const url = page.url()
  const next = page.waitForEvent('websocket')
  await fail()
  await next
  await page.waitForURL(url)
  await works()
})

test('a sign-out leaves no secret in page storage, profile folder or log', async () => {
  const { page, home } = program
  await signOut(page)
  await page.waitForURL((url) => url.pathname.startsWith('/login'))
  const stored = await page.evaluate(() =>
    Object.fromEntries<string>([...Object.entries(sessionStorage), ...Object.entries(localStorage)]),
  )
  await program.stop({ keepHome: true })

  expect(secrets.length).toBeGreaterThan(4)
  const tokens = ['cvpws', 'auth-token', 'sso-token', 'omni-token'].map((key) => stored[key] ?? '')
  expect(tokens.join('')).toBe('')
  expect(secrets.filter((secret) => JSON.stringify(stored).includes(secret))).toEqual([])
  expect(filesWith(['NetworkMonitor started'], home)).not.toEqual([])
  expect(filesWith(secrets, home)).toEqual([])
})
