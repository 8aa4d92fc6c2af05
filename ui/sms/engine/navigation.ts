// Opens the SMS screens.
import { openRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { dispatch, store } from '#ui/state/store.ts'

/** Opens the conversation's screen, or the empty page if none is given. */
export function openSmsScreen(sessionId?: string): Promise<void> {
  return openRoute(
    sessionId
      ? { name: RouteNames.SMS_DETAIL, params: { sessionId } }
      : { name: RouteNames.NO_ACTIVE_SESSION, params: { sessions: 'sms' } },
  )
}

/** Closes a conversation of another kind, such as a chat, since the window shows one at a time. */
export function handleOtherOpenedConversations(): void {
  const { selectedExtension, selectedConference, selectedSession, selectedArchived } = store.state
  if (selectedExtension || selectedConference || selectedSession || selectedArchived)
    void dispatch('selectExtension', null)
}
