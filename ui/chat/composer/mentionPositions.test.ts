import { expect, test } from 'vitest'
import {
  updateMentionIndex,
  insertMention,
  mentionQuery,
  stepOverMention,
  writeMarkup,
} from '#ui/chat/composer/mentionPositions.ts'

const before = {
  text: 'hi @Ann Lee and @Bo ok',
  mentions: [
    { user_id: 'a', name: 'Ann Lee', start: 3, end: 10 },
    { user_id: 'b', name: 'Bo', start: 16, end: 18 },
  ],
}

/** A text with the caret where the bar stands. */
const typed = (shown: string) => ({ text: shown.replace('|', ''), caret: shown.indexOf('|'), mentions: [] })

test.each([
  ['typing before', 'hi there |@Ann Lee and @Bo ok', 'hi there [a:Ann Lee] and [b:Bo] ok'],
  ['an at sign before one', 'hi @|@Ann Lee and @Bo ok', 'hi @[a:Ann Lee] and [b:Bo] ok'],
  ['typing inside a name', 'hi @Anx|n Lee and @Bo ok', 'hi @Anxn Lee and [b:Bo] ok'],
  ['Backspace after a name', 'hi @Ann Le| and @Bo ok', 'hi  and [b:Bo] ok'],
  ['Backspace after its space', 'hi @Ann Lee|and @Bo ok', 'hi [a:Ann Lee]and [b:Bo] ok'],
  ['Delete before the at sign', 'hi |Ann Lee and @Bo ok', 'hi  and [b:Bo] ok'],
  ['deleting a word of a name', 'hi @Ann | and @Bo ok', 'hi  and [b:Bo] ok'],
  ['cutting from one into the other', 'hi @An|o ok', 'hi  ok'],
  ['pasting over a selection', 'hi @Ann Lee or maybe| @Bo ok', 'hi [a:Ann Lee] or maybe [b:Bo] ok'],
])('%s', (_what, after, content) => {
  const { text, caret } = typed(after)
  expect(writeMarkup(updateMentionIndex(before, text, caret)).content).toBe(content)
})

test.each([
  ['@|', '@'],
  ['a\n@an|n', '@an'],
  ['hi @ann l|', '@ann l'],
  ['ann@ex|', ''],
  ['@ |', ''],
  ['|@', ''],
])('the query of %j', (shown, query) => {
  expect(mentionQuery(typed(shown))).toBe(query)
})

test('a pick goes in at the caret, moves what follows, and ends the query', () => {
  const picked = insertMention(updateMentionIndex(before, `@b${before.text}`, 2), {
    user_id: 'b',
    name: 'Bo',
  })
  expect(picked).toMatchObject({ text: '@Bo hi @Ann Lee and @Bo ok', caret: 4 })
  expect(writeMarkup(picked)).toEqual({
    content: '[b:Bo] hi [a:Ann Lee] and [b:Bo] ok',
    userIds: ['b', 'a', 'b'],
  })
  expect(mentionQuery(picked)).toBe('')
})

test.each([
  ['ArrowRight', 3, 11],
  ['ArrowLeft', 11, 3],
  ['click', 6, 11],
  ['ArrowLeft', 3, undefined],
  ['ArrowRight', 11, undefined],
])('%s with the caret at %i', (by, caret, to) => {
  expect(stepOverMention({ ...before, caret }, by)).toBe(to)
})
