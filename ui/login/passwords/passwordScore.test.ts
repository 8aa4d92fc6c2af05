// Which new passwords are taken, and how strong they are called.
import { expect, test } from 'vitest'
import { getPasswordScore, isAllowedInPassword, meetsRequirements } from './passwordScore.ts'

test.each([
  ['a1B!', 0],
  ['abcde', 0],
  ['abcd1', 1],
  ['abcD1', 2],
  ['abC1!', 3],
  ['abcdC1!x', 3],
  ['abcdeC1!x', 4],
  ['abcdefghijklm', 2],
  ['aaaaabcdefghij', 1],
  ['aaaabcdefghijk', 2],
  ['abcdefghijklmnopqrstu', 3],
])('%s scores %i', (password, score) => {
  expect(getPasswordScore(password)).toBe(score)
})

test.each([
  ['abcdC1!x', true],
  ['abcC1!x', false],
  ['abcdeC1x', false],
  // An accented letter counts as both a lower-case and an upper-case one.
  ['abcdé1!x', true],
  ['abcd1!xy', false],
])('%s is good enough: %j', (password, isGood) => {
  expect(meetsRequirements(password)).toBe(isGood)
})

test.each([
  ['', true],
  [`Žlutý'"|^-]`.slice(0, -1), true],
  ['a b', false],
  ['a.b', false],
  ['a]', false],
  ['a😀', false],
])('%j may stand in a password: %j', (text, isAllowed) => {
  expect(isAllowedInPassword(text)).toBe(isAllowed)
})
