import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { isOwnPage, servePages } from '#host/main/pages/pages.ts'

const { handlers } = vi.hoisted(() => ({
  handlers: new Map<string, (request: Request) => Promise<Response>>(),
}))
vi.mock('electron', () => ({
  app: { isPackaged: true },
  session: {},
  protocol: {
    handle: (scheme: string, handler: (request: Request) => Promise<Response>) =>
      handlers.set(scheme, handler),
  },
}))

const root = mkdtempSync(join(tmpdir(), 'pages-'))
beforeAll(() => {
  mkdirSync(join(root, 'pages'))
  writeFileSync(join(root, 'pages/index.html'), 'main page')
  writeFileSync(join(root, 'pages/app.js'), 'script')
  writeFileSync(join(root, 'secret.txt'), 'secret')
  servePages(join(root, 'pages'))
})
afterAll(() => rmSync(root, { recursive: true }))

test.each([
  ['app://webapp/', 'main page'],
  ['app://webapp/chat/12?x=1', 'main page'],
  ['app://webapp/app.js', 'script'],
  ['app://webapp/archived/a.b', 'main page'],
  ['app://webapp/assets/gone.js', null],
  ['app://webapp/..%2Fsecret.txt', 'main page'],
  ['app://webapp/assets/%E0%A4%A.js', null],
  ['app://elsewhere/', null],
])('%s is answered with %s', async (url, content) => {
  const response = await handlers.get('app')!(new Request(url))
  expect(response.ok ? await response.text() : null).toBe(content)
  // Only documents carry the policy.
  expect(response.headers.has('content-security-policy')).toBe(content === 'main page')
})

test('an address counts as our own by its whole origin', () => {
  const addresses = ['app://webapp/x', 'app://webapp.evil/', 'https://webapp/', 'no address']
  expect(addresses.map(isOwnPage)).toEqual([true, false, false, false])
})
