// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import '#ui/chat/engine/register.ts'
import { expect, test } from 'vitest'
import { GroupChatContext } from '#ui/chat/groups/groupChatContext.ts'
import GroupChatParticipants from '#ui/chat/groups/GroupChatParticipants.vue'
import { Contact } from '#ui/state/directory/contact.ts'
import { session } from '#ui/storage/testing/records.ts'
import { mount } from '#ui/testing/mount.ts'

test('of a large group only the first members are drawn at once', () => {
  const participants = Array.from(
    { length: 300 },
    (_, at) => new Contact({ user_id: `u${at}`, extension: `${at}`, name: `Ann ${at}` }),
  )
  const props = { chatSession: session('s'), participants, context: GroupChatContext.PARTICIPANTS }
  const rows = mount(GroupChatParticipants, props).root.querySelectorAll('.list-row').length
  expect(rows).toBeGreaterThan(0)
  expect(rows).toBeLessThan(30)
})
