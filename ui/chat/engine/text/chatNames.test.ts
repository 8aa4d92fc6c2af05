import '#ui/testing/store.ts'
import '#ui/chat/engine/register.ts'
import { expect, test } from 'vitest'
import { distinctChatName } from '#ui/chat/engine/text/chatNames.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { commit, store } from '#ui/state/store.ts'

test('groups of one name are told apart by how many are in them, and else by their admin', () => {
  commit('SET_CONTACTS', [
    new Contact({ name: 'Ada', user_id: 'ada', extension: '101' }),
    new Contact({ name: 'Bo', user_id: 'bo', extension: '102' }),
    new Contact({ name: 'Bo', user_id: 'bo2', extension: '103' }),
  ])
  const group = (id: string, name: string, participant_count: number, admin: string, active = true) => ({
    id,
    group: { name, participant_count, admin, active },
  })
  commit('chat/UPDATE_SESSIONS', [
    group('a', 'Sales', 4, 'ada'),
    group('b', 'sales ', 4, 'bo'),
    group('c', 'Sales', 6, 'ada'),
    group('d', 'Sales', 0, 'ada', false),
    group('e', 'Stock', 4, 'ada'),
    { id: 'f', remote: 'ada' },
    { id: 'g', remote: 'bo2' },
  ])
  expect(store.state.chat.sessions.map(distinctChatName)).toEqual([
    'Sales (Ada)',
    'sales  (Bo (102))',
    'Sales (6 participants)',
    'Sales (You are not a member of this group)',
    'Stock',
    'Ada',
    'Bo (103)',
  ])
})
