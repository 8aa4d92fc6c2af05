// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { runInNewContext } from 'node:vm'
import { expect, test, vi } from 'vitest'
import { Status } from '#ui/session/records/presence.ts'
import { getOscLanguageCode, portalLoginScript } from '#ui/session/selfCarePortal.ts'
import { getStatusMessage, statusChoices, statusLine } from '#ui/shell/userMenu/ownStatus.ts'

test("the PBX's statuses follow the base status of their code", () => {
  const saved = [
    { sc: 1, sm: 'A' },
    { sc: 1, sm: 'B' },
    { sc: 9, sm: 'C' },
  ].map((record) => new Status(record))
  expect(statusChoices(saved).map(getStatusMessage)).toEqual([
    'C',
    'Available',
    'Busy',
    'B',
    'A',
    'Do not disturb',
    'Away',
  ])
})

test.each([
  ['', '14:00', ''],
  ['Lunch', '14:00', 'Lunch (14:00)'],
  ['At the harbour office until three', '', 'At the harbour office unt...'],
  ['At the harbour office', '14:00', 'At the harbour ... (14:00)'],
  ['At the harbour office', '28 de setembro 02:00 PM', '... (28 de setembro 02:00 PM)'],
])('the status line of "%s" until "%s"', (message, until, short) => {
  expect(statusLine(message, until).short).toBe(short)
})

test('the portal opens in the nearest language, and no password can change its script', () => {
  expect(['de', 'de-CH', 'pt-PT'].map(getOscLanguageCode)).toEqual(['en', 'de_CH', 'pt_PT'])
  const password = `"; throw 1; // \\ \${x}\n`
  const elements = { username: { value: '' }, password: { value: '' }, sm_int_login: { click: vi.fn() } }
  runInNewContext(portalLoginScript('nora@larkfield.test', password), { document: { forms: [{ elements }] } })
  expect([elements.username.value, elements.password.value]).toEqual(['nora@larkfield.test', password])
  expect(elements.sm_int_login.click).toHaveBeenCalledOnce()
})
