// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test } from 'vitest'
import { showsConversations } from '#ui/shell/home/conversationsSidebar.ts'
import { bindRouter } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { commit } from '#ui/state/store.ts'
import { NavigationTab } from '#ui/state/values.ts'

test('the list of conversations comes with the chat, not beside the page that is still there', () => {
  const showsBeside = (name: unknown) => {
    bindRouter({ currentRoute: { value: { name, params: {}, matched: [{ name }] } } } as never)
    return showsConversations()
  }
  commit('SET_FIELDS', { activeNavigationTab: NavigationTab.CHAT })
  const { HOME_VOICE, HOME_CONTACTS, PREFERENCES, CONTACT_DETAIL } = RouteNames
  expect([HOME_VOICE, HOME_CONTACTS, PREFERENCES, CONTACT_DETAIL].map(showsBeside)).toEqual([
    false,
    false,
    false,
    true,
  ])
})
