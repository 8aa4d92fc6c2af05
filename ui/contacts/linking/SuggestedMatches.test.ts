// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test } from 'vitest'
import SuggestedMatches from '#ui/contacts/linking/SuggestedMatches.vue'
import { readContact } from '#ui/contacts/records/externalContact.ts'
import { mount } from '#ui/testing/mount.ts'

test('of two customers with one name each has an address beside it', () => {
  const matches = ['a', 'b'].map((id) =>
    readContact({ id, first_name: 'Helga', emails: [{ email: `${id}@kite.example` }] }),
  )
  const { root } = mount(SuggestedMatches, { matches })
  for (const { emails } of matches) expect(root.textContent).toContain(emails[0]?.email)
})
