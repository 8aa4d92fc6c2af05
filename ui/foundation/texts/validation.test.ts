// What forms take for an address.
import { expect, test } from 'vitest'
import { validateEmail, validateURL } from '#ui/foundation/texts/validation.ts'

test.each([
  ['nora@larkfield.test', true],
  ["o'brien+calls@mail.larkfield.co.uk", true],
  ['nora', false],
  ['nora@larkfield', false],
  ['nora@@larkfield.test', false],
  ['nora lark@larkfield.test', false],
  ['nora@larkfield.test\nBcc: all@larkfield.test', false],
  ['', false],
])('%j is an e-mail address: %s', (text, isValid) => expect(validateEmail(text)).toBe(isValid))

test.each([
  ['https://help.larkfield.test/start?q=1', true],
  ['http://localhost:8080', true],
  ['help.larkfield.test', false],
  ['javascript:alert(1)', false],
  ['https://', false],
])('%j is a web address: %s', (text, isValid) => expect(validateURL(text)).toBe(isValid))
