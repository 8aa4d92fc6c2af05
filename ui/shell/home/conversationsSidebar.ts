// When the frame shows the list of conversations. The SMS pages have it in their own left column.
import { currentRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { store } from '#ui/state/store.ts'
import { NavigationTab } from '#ui/state/values.ts'

export function showsConversations(): boolean {
  const { activeNavigationTab: tab } = store.state
  const route = currentRoute()
  const isSmsPage =
    route?.name === RouteNames.SMS_DETAIL ||
    (route?.name === RouteNames.NO_ACTIVE_SESSION && route.params.sessions === 'sms')
  const isEnabled = !store.getters.isChatDisabled || store.getters['sms/isSMSEnabled']
  return (tab === NavigationTab.CHAT || tab === NavigationTab.SMS) && isEnabled && !isSmsPage
}
