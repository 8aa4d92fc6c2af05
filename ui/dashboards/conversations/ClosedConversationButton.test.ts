// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test } from 'vitest'
import type { ClosedConversation } from '#ui/contactCentre/omni.wire.ts'
import ClosedConversationButton from '#ui/dashboards/conversations/ClosedConversationButton.vue'
import { Edition } from '#ui/session/records/edition.ts'
import { useCurrentAgentStore } from '#ui/state/currentAgent.ts'
import { useModalsStore } from '#ui/state/modals.ts'
import { commit } from '#ui/state/store.ts'
import { mount } from '#ui/testing/mount.ts'

// Clicks the button as agent 2001 in two editions and checks whether the conversation reaches the
// modal's store: an agent opens only their own, a supervisor also a colleague's.
test.each([
  ['an agent', Edition.AGENT, 'Agent/2001', true],
  ['an agent', Edition.AGENT, 'Agent/2002', false],
  ['a supervisor', Edition.SUPERVISOR, 'Agent/2002', true],
])('%s (%i) opens what was %s’s: %s', (_, edition, agent, isOpened) => {
  // The store outlives a case, so what the one before opened must go first.
  useModalsStore().updateConversationHistoryModalData(null)
  useCurrentAgentStore().setAgentNumber('2001')
  commit('SET_FIELDS', { edition })
  const conversation = { conversationId: 'x', agent, dateTime: 0, duration: 0 } as ClosedConversation
  // Without a button nothing is clicked and the data stays null, which counts as not opened.
  mount(ClosedConversationButton, { conversation }).root.querySelector('button')?.click()
  expect(useModalsStore().conversationHistoryModalData !== null).toBe(isOpened)
})
