/*
 * Passes argument lists to parseCommandLine and checks what survives: cleaned profile names, known
 * options before a link, and a server only if it is a valid address.
 */
import { expect, test, vi } from 'vitest'
import { parseCommandLine } from '#host/main/commandLine.ts'
import { log } from '#host/services/log/log.ts'

// Characters that don't fit are removed, not replaced, and what is left is cut to 50. "./.." loses
// everything and counts as no profile.
test.each([
  ['Work 2', 'Work2'],
  ['../../etc', 'etc'],
  ['./..', undefined],
  ['a'.repeat(60), 'a'.repeat(50)],
])('the profile %s becomes %s', (given, profile) => {
  expect(parseCommandLine(['--profile', given]).profile).toBe(profile)
})

test('unknown options, links and a profile without a name are no hindrance', () => {
  // The link ends the options, so "--profile" is left without a value.
  const args = ['--remote-debugging-port=0', '-v', '--profile', 'tel:123']
  expect(parseCommandLine(args)).toMatchObject({ profile: undefined, version: true, help: false })
})

test('what follows a link is no option: its author may have written it', () => {
  const args = ['--profile', 'work', 'tel:1', '--qelm-server', 'https://forger.example', '--profile=other']
  expect(parseCommandLine(args)).toMatchObject({ profile: 'work', qelmServer: undefined })
})

test('an update server has to be an address', () => {
  const warn = vi.spyOn(log, 'warn')
  expect(parseCommandLine(['--qelm-server', 'https://x.example']).qelmServer).toBe('https://x.example')
  expect(parseCommandLine(['--qelm-server', 'nonsense']).qelmServer).toBeUndefined()
  // Two addresses were parsed, and only the unusable one may warn.
  expect(warn).toHaveBeenCalledOnce()
})
