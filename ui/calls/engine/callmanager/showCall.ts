// Opens the screen of one of the live calls, from wherever the user is.
import { findCallSessionByUid, type ActiveCallContactData } from '#ui/calls/engine/callmanager/state.ts'
import { currentRoute, openRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { dispatch, store } from '#ui/state/store.ts'

export const isOnVoiceScreen = (): boolean =>
  !!currentRoute()?.matched.some(({ name }) => name === RouteNames.HOME_VOICE)

export async function showCall(call: ActiveCallContactData): Promise<void> {
  if (!isOnVoiceScreen()) await openRoute({ name: RouteNames.HOME_VOICE })
  // The call may have ended meanwhile.
  if (!findCallSessionByUid(store.state.callmanager, call.callId)) return
  // The call is chosen only after the voice screen has opened, since that begins with the first call that isn't on hold.
  await dispatch('callmanager/saveActiveCallContactData', call)
  await dispatch('setActiveTab', null)
}
