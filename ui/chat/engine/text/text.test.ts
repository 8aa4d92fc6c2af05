// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test } from 'vitest'
import { splitMatches, tokenPattern } from '#ui/chat/engine/text/highlighting.ts'
import { extractMentionContent, formatMentionMessage } from '#ui/chat/engine/text/mentions.ts'
import { getSidebarFilterTokens, parseSearchQuery } from '#ui/chat/engine/text/searchTokens.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { commit } from '#ui/state/store.ts'

test.each([
  ['a of pier " crane alarm "', ['pier', '"crane alarm"']],
  ['pier "gat', ['pier', '"gat"']],
  ['pier "g', ['pier']],
  ['ab"cd ef"gh', ['ab"cd', 'ef"gh']],
  ['   ', []],
])('the tokens of %j', (query, tokens) => expect(parseSearchQuery(query)).toEqual(tokens))

test.each([
  ['"cat"', 'Cat concatenate', '<mark>Cat</mark> concatenate'],
  ['cat', 'cat concatenate', '<mark>cat</mark> con<mark>cat</mark>enate'],
  ['"café"', 'Café?', '<mark>Café</mark>?'],
  ['"@Ann b"', 'hi @Ann b', 'hi <mark>@Ann</mark> <mark>b</mark>'],
  ['a+b', 'a+b aab', '<mark>a+b</mark> aab'],
])('%s marks %j', (conversationsSidebarFilter, text, shown) => {
  commit('SET_FIELDS', { conversationsSidebarFilter })
  const pieces = splitMatches(text, tokenPattern(getSidebarFilterTokens()))
  expect(pieces.map(({ text: piece, marked }) => (marked ? `<mark>${piece}</mark>` : piece)).join('')).toBe(
    shown,
  )
})

test('a text that is nothing but the searched word stays whole, with as many marks as can be drawn', () => {
  const text = 'pier'.repeat(30_000)
  const pieces = splitMatches(text, /(pier)/gi)
  expect(pieces.map((piece) => piece.text).join('')).toBe(text)
  expect(pieces.filter(({ marked }) => marked)).toHaveLength(300)
})

test('mentions of a colleague, of somebody who has left, and of nobody', () => {
  const [ann = '', bob = '', nobody] = ['a', 'b', 'c'].map(
    (digit) => `${digit.repeat(8)}-0000-4000-8000-000000000000`,
  )
  commit('SET_CONTACTS', [new Contact({ user_id: ann, name: 'Ann Married' })])
  commit('SET_ARCHIVED', [{ user_id: bob, name: 'Bob', avatar: '' }])
  const text = `[${ann}:Ann $&] [${bob}:Bob] [${nobody}:Cy] [1:2]`
  expect(formatMentionMessage(text)).toBe(`@Ann $& @Bob (Deleted) [${nobody}:Cy] [1:2]`)
  expect(extractMentionContent(text)).toBe(`@Ann $& [${bob}:Bob] [${nobody}:Cy] [1:2]`)
})
