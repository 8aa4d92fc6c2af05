// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { h } from 'vue'
import { mount } from '#ui/testing/mount.ts'
import Bubble from '#ui/widgets/conversation/Bubble.vue'
import MessageRow from '#ui/widgets/conversation/MessageRow.vue'

test('whoever steps through a run hears with each message who wrote it, and only once', () => {
  const { root } = mount(() => [
    h(MessageRow, { author: 'Amara' }, () =>
      h(Bubble, null, { header: () => 'Amara', default: () => ': Morning' }),
    ),
    h(MessageRow, { author: 'Amara' }, () => h(Bubble, null, { default: () => ': Are you there?' })),
  ])
  const heard = Array.from(root.querySelectorAll('article'), (row) => {
    row.focus()
    const parts = row.ariaLabelledByElements ?? []
    return parts.map((part) => part.getAttribute('aria-label') ?? part.textContent).join('')
  })
  expect(heard).toEqual(['Amara: Morning', 'Amara: Are you there?'])
})
