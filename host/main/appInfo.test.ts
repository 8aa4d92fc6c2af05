/*
 * Feeds describeOs fixed platform, kernel and version texts, so that the results don't depend on
 * the machine that runs the tests.
 */
import { expect, test, vi } from 'vitest'
import { describeOs } from '#host/main/appInfo.ts'

// The tested module imports Electron when it loads, though describeOs never uses it.
vi.mock('electron', () => ({ app: {} }))

test.each([
  ['linux', '6.8.0-45', '#45~22.04.1-Ubuntu SMP', { name: 'Ubuntu', version: '22.04.1 (6.8.0-45)' }],
  ['linux', '6.1.0', '#1 SMP Debian 6.1.99', { name: 'Linux', version: '6.1.0' }],
  ['win32', '10.0.19045', 'Windows 10 Pro', { name: 'Windows', version: '10 Pro' }],
  ['darwin', '24.3.0', 'Darwin Kernel', { name: 'macOS', version: 'Sequoia 15' }],
  ['freebsd', '14', '', { name: 'Unknown OS', version: '' }],
] as const)('%s %s %s', (platform, kernel, version, expected) => {
  expect(describeOs(platform, kernel, version)).toEqual(expected)
})
