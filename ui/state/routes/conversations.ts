// The screens with a conversation: its newest messages, and the field for an answer, are at their lower edge, where nothing
// that floats may cover them.
import { currentRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'

const conversations = new Set<unknown>([
  RouteNames.CONTACT_DETAIL,
  RouteNames.GROUP_CHAT_DETAIL,
  RouteNames.SMS_DETAIL,
  RouteNames.HOME_MESSAGING,
  RouteNames.HOME_EMAIL,
])

export const isInConversation = (): boolean => conversations.has(currentRoute()?.name)
