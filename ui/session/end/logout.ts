// Signing out: undoes on the PBX and in the page what the session has set up, and leaves no secret behind.
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { drafts } from '#ui/foundation/drafts.ts'
import { setLoggingOut } from '#ui/state/routes/navigation.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { endSession } from '#ui/session/end/sessionEnd.ts'
import { endUser } from '#ui/session/end/userEnd.ts'
import { runAll } from '#ui/foundation/steps.ts'
import { engine, isLoaded } from '#ui/state/engines/engines.ts'
import { currentLink, send } from '#ui/session/link/link.ts'
import { setDontReconnect } from '#ui/session/identity/reconnect.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { agentLogout as sendAgentLogoff } from '#ui/session/requests/agentRequests.ts'
import { updateCallNotes, updateCallSubject } from '#ui/session/requests/callRequests.ts'

/** What the user means by signing out. The link ends right after, and with it the session. */
export function logout(): void {
  setLoggingOut(true)
  setDontReconnect()
  runAll([
    saveWrittenOnCalls,
    hangupActiveCalls,
    // Not with what else ends with the user: they are stored for each, and somebody else's sign-in leaves them.
    () => engine('chat').forgetUnanswered(),
    () => engine('sms').forgetAllUntaken(),
    () => engine('contactCentre').forgetAllUntaken(),
    () => desktopAPI?.closeAbout(),
    () => desktopAPI?.closeFeedbackWindow(),
    () => desktopAPI?.closePresenceWindow(),
    () => desktopAPI?.forgetSignOns(),
    () => engine('updates').stopQelmUpdatePolling(),
    agentLogout,
    () => engine('meetings').leaveServices(),
    () => TokenStorageService.removeAll(),
    () => dispatch('socket/logout'),
    () => dispatch('socket/storeUserEmail', ''),
    () => dispatch('socket/storeUserPassword', ''),
    logoff,
    endUser,
    () => engine('notifications').updateNotificationCount(0),
  ])
}

/**
 * What the user is writing about their calls goes with the session, and the PBX lists a call in wrap-up no more. The requests
 * go out before that for the sign-out; the link may be dead, so nobody waits for an answer.
 */
function saveWrittenOnCalls(): void {
  for (const [callId, notes] of drafts.callNotes) updateCallNotes(callId, notes)
  if (isLoaded('callManager')) engine('callManager').callSessions.forEach(sendUnfinishedSubject)
}

/** For an end that waits for no answer. */
export function sendUnfinishedSubject({ call, subjectDraft }: CallSession): void {
  if (subjectDraft && call.cdr_uid) updateCallSubject(call.cdr_uid, subjectDraft)
}

/** Only those that this computer's softphone holds: calls on other phones go on without us. */
const findActiveCalls = () =>
  isLoaded('callManager')
    ? engine('callManager').callSessions.filter(
        ({ call, softphone_options, wrapup }) => softphone_options.softphone && call.uid && !wrapup,
      )
    : []

export const hasActiveCalls = (): boolean => findActiveCalls().length > 0

export function hangupActiveCalls(): void {
  for (const { call } of findActiveCalls()) emitter.emit('call-hangup', call.uid)
}

/** Logs the contact centre's agent off, unless they are known to be off: their queues would go on ringing. */
export function agentLogout(): void {
  if (store.getters.isContactCenterEdition && !engine('contactCentre').isOffWork) sendAgentLogoff()
}

/** Signs the user off the proxy. The session ends once whoever called this is done. */
export function logoff(): void {
  send({ action: 'logoff' })
  const link = currentLink()
  queueMicrotask(() => {
    if (link === currentLink()) endSession()
  })
}
