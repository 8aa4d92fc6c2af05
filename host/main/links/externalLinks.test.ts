import { beforeEach, expect, test, vi } from 'vitest'
import { openExternalSafe } from '#host/main/links/externalLinks.ts'

const { openExternal } = vi.hoisted(() => ({ openExternal: vi.fn(() => Promise.resolve()) }))
vi.mock('electron', () => ({ shell: { openExternal } }))
beforeEach(() => openExternal.mockClear())

test.each([
  ['https://example.com/a', true],
  ['mailto:a@example.com', true],
  ['file:///etc/passwd', false],
  ['javascript:alert(1)', false],
  ['smb://host/share', false],
  ['not an address', false],
])('%s opens outside: %s', (url, opens) => {
  openExternalSafe(url)
  expect(openExternal).toHaveBeenCalledTimes(opens ? 1 : 0)
})
