// The way to the SMS screens.
import { openRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { dispatch, store } from '#ui/state/store.ts'

/** The conversation's screen; without one, the empty page. */
export function openSmsScreen(sessionId?: string): Promise<void> {
  return openRoute(
    sessionId
      ? { name: RouteNames.SMS_DETAIL, params: { sessionId } }
      : { name: RouteNames.NO_ACTIVE_SESSION, params: { sessions: 'sms' } },
  )
}

/** The window shows one conversation at a time. */
export function handleOtherOpenedConversations(): void {
  const { selectedExtension, selectedConference, selectedSession, selectedArchived } = store.state
  if (selectedExtension || selectedConference || selectedSession || selectedArchived)
    void dispatch('selectExtension', null)
}
