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

/** Carries out the sign-out that the user has asked for. The link, and with it the session, ends right after. */
export function logout(): void {
  setLoggingOut(true)
  setDontReconnect()
  runAll([
    saveWrittenOnCalls,
    hangupActiveCalls,
    // Unsent messages are stored for each user and outlast the sign-in of another one. So they are removed here, and
    // not among the steps that `endUser` runs.
    () => engine('chat').forgetUnanswered(),
    () => engine('sms').forgetAllUntaken(),
    () => engine('contactCentre').forgetAllUntaken(),
    () => desktopAPI?.closeAbout(),
    () => desktopAPI?.closeFeedbackWindow(),
    () => desktopAPI?.closePresenceWindow(),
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
 * Saves the notes and subjects that the user is writing about their calls. They end with the session, and after the
 * next sign-in the PBX no longer lists a call in wrap-up. These requests go out before the one for the sign-out. Nobody
 * waits for an answer, since the link may be dead.
 */
function saveWrittenOnCalls(): void {
  for (const [callId, notes] of drafts.callNotes) updateCallNotes(callId, notes)
  if (isLoaded('callManager')) engine('callManager').callSessions.forEach(sendUnfinishedSubject)
}

/** Saves a subject that the user is still writing when the session or the page ends. Nobody waits for the answer. */
export function sendUnfinishedSubject({ call, subjectDraft }: CallSession): void {
  if (subjectDraft && call.cdr_uid) updateCallSubject(call.cdr_uid, subjectDraft)
}

/**
 * The calls that this computer's softphone holds. Those on other phones go on after a sign-out, also where the user was about to
 * answer here, and the microphone isn't open yet.
 */
const findActiveCalls = () =>
  isLoaded('callManager')
    ? engine('callManager').callSessions.filter(
        ({ call, softphone_options, sip_session, wrapup }) =>
          softphone_options.softphone && call.uid && !wrapup && !sip_session?.isUnanswered,
      )
    : []

export const hasActiveCalls = (): boolean => findActiveCalls().length > 0

export function hangupActiveCalls(): void {
  for (const { call } of findActiveCalls()) emitter.emit('call-hangup', call.uid)
}

/**
 * Logs the contact centre's agent off, since their queues would go on ringing them. One who is known to be off needs no
 * request.
 */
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
