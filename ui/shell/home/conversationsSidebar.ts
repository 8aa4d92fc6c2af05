// When the frame shows the list of conversations. The SMS pages have it in their own left column.
import type { RouteLocationNormalizedLoaded } from 'vue-router'
import { currentRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { store } from '#ui/state/store.ts'
import { NavigationTab } from '#ui/state/values.ts'

const OTHER_AREAS: unknown[] = [RouteNames.HOME_VOICE, RouteNames.HOME_CONTACTS, RouteNames.PREFERENCES]

/** The tab changes as soon as it is clicked, its page comes when it has loaded: until then the old one keeps its room. */
const isOfOtherArea = (route?: RouteLocationNormalizedLoaded): boolean =>
  !!route?.matched.some(({ name }) => OTHER_AREAS.includes(name))

export function showsConversations(): boolean {
  const { activeNavigationTab: tab } = store.state
  const route = currentRoute()
  const isSmsPage =
    route?.name === RouteNames.SMS_DETAIL ||
    (route?.name === RouteNames.NO_ACTIVE_SESSION && route.params.sessions === 'sms')
  const isEnabled = !store.getters.isChatDisabled || store.getters['sms/isSMSEnabled']
  return (
    (tab === NavigationTab.CHAT || tab === NavigationTab.SMS) &&
    isEnabled &&
    !isSmsPage &&
    !isOfOtherArea(route)
  )
}
