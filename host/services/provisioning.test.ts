import { execFileSync } from 'node:child_process'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { log } from '#host/services/log/log.ts'
import { readMsiConfig } from '#host/services/provisioning.ts'

vi.mock('node:child_process', () => ({ execFileSync: vi.fn() }))

const { platform } = process
const runOn = (value: string) => Object.defineProperty(process, 'platform', { value })
const logged = vi.spyOn(log, 'info').mockReturnValue()

/** What the system's tool prints for these values. */
const registry = (values: Record<string, string>, type = 'REG_SZ') =>
  [
    '',
    'HKEY_LOCAL_MACHINE\\SOFTWARE\\PelmoSystems\\Varnok Zave\\config',
    ...Object.entries(values).map(([name, data]) => `    ${name}    ${type}    ${data}`),
    '',
  ].join('\r\n')

const read = (output: string) => {
  vi.mocked(execFileSync).mockReturnValue(output)
  return readMsiConfig('Pelmo/Systems ', 'Varnok Zave')
}

beforeEach(() => runOn('win32'))
afterEach(() => {
  runOn(platform)
  vi.clearAllMocks()
})

test('the installer’s values become the record, and the password stays out of the log', () => {
  const config = read(
    registry({
      server: 'pbx.larkfield.test',
      // "Grüße 1" as the installer encodes it.
      password: 'E3YQiZBsMFNk',
      sso_login: 'True',
      edition: '99',
      enabled_phone_modes: 'softphone, deskphone',
      default_phone_mode: '0',
    }),
  )
  expect(config).toEqual({
    server: 'pbx.larkfield.test',
    password: 'Grüße 1',
    ssoLogin: true,
    edition: 99,
    enabledPhoneModes: 'softphone, deskphone',
  })
  expect(vi.mocked(execFileSync).mock.lastCall?.slice(0, 2)).toEqual([
    expect.stringMatching(/^.+System32.reg\.exe$/),
    ['query', 'HKLM\\SOFTWARE\\PelmoSystems\\Varnok Zave\\config'],
  ])
  expect(JSON.stringify(logged.mock.calls)).not.toContain('Grüße')
})

test.each([
  ['a lower-case name hides its older twin', { server: '0', Server: 'pbx.test' }, {}],
  [
    'an older name counts alone',
    { Server: 'pbx.test', SsoLogin: 'yes' },
    { server: 'pbx.test', ssoLogin: false },
  ],
  ['what is no number is absent', { edition: 'abc', sso_login: '' }, {}],
  ['a password in plain text stays as it is', { password: 'Secret77' }, { password: 'Secret77' }],
])('%s', (_, values, config) => expect(read(registry(values))).toEqual(config))

test('numbers of the registry are hexadecimal', () => {
  expect(read(registry({ edition: '0x63' }, 'REG_DWORD'))).toEqual({ edition: 99 })
})

test('without a key, and on other systems, there is nothing', () => {
  vi.spyOn(log, 'debug').mockReturnValue()
  vi.mocked(execFileSync).mockImplementation(() => {
    throw new Error('not found')
  })
  expect(readMsiConfig('PelmoSystems', 'Varnok Zave')).toEqual({})
  vi.clearAllMocks()
  runOn('darwin')
  expect(readMsiConfig('PelmoSystems', 'Varnok Zave')).toEqual({})
  expect(execFileSync).not.toHaveBeenCalled()
})
