import { expect, test, vi } from 'vitest'
import { shouldInjectCspForRequest } from '#host/main/pages/documentHeaders.ts'

vi.mock('electron', () => ({ session: {} }))

test.each([
  ['app://webapp/voice', true],
  ['app://elsewhere/', false],
  ['file:///opt/varnok/about.html', true],
  ['http://127.0.0.1:5173/login', true],
  ['http://127.0.0.1:51730/login', false],
  ['https://pbx.example/sso', false],
  ['no address', false],
])('the document %s gets our policy: %s', (url, gets) => {
  expect(shouldInjectCspForRequest(url, 'http://127.0.0.1:5173')).toBe(gets)
})
