// What becomes of a command about a call that the PBX refuses. Of those that it carries out, its events tell.
import { textOrEmpty } from '#ui/foundation/checks.ts'
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import {
  CallAction,
  type CallControlRequest,
  type CallRequest,
  type ConferenceControlRequest,
  type StartConferenceRequest,
} from '#ui/session/calls.wire.ts'
import type { Route } from '#ui/session/routing/route.ts'
import { engine } from '#ui/state/engines/engines.ts'

type Request = CallRequest | StartConferenceRequest | CallControlRequest | ConferenceControlRequest

interface Refusal {
  text: MessageKey
  /** Puts right what the screen shows already, by the `actionid` of the request. */
  putRight?: (id: string) => unknown
}

const notTransferred = { text: 'call.transfer-error' } as const
const notRecorded = { text: 'call.recording-error' } as const
const resumeConsultation = (uid: string) => engine('callManager').resumeConsultation(uid)

/** Whoever calls off a number that has just answered sees that it has. */
const refusals: Record<Exclude<Request['action'], typeof CallAction.CANCEL_JOB>, Refusal> = {
  call: { text: 'notifications.call-failed' },
  start_conf: { text: 'notifications.call-failed' },
  [CallAction.HANG_UP]: {
    text: 'call.hangup-error',
    putRight: (uid) => engine('callManager').keepCallSession(uid),
  },
  park: { text: 'call.park-error' },
  [CallAction.TRANSFER_BLIND]: notTransferred,
  [CallAction.TRANSFER_ATTENDED]: {
    ...notTransferred,
    putRight: (uid) => engine('callManager').endConsultation(uid),
  },
  [CallAction.TRANSFER_ATTENDED_COMPLETE]: { ...notTransferred, putRight: resumeConsultation },
  [CallAction.TRANSFER_ATTENDED_CANCEL]: { text: 'call.transfer-cancel-error', putRight: resumeConsultation },
  cmd_native_transfer: notTransferred,
  [CallAction.SWITCH_DEVICE]: { text: 'call.switch-device-error' },
  cmd_record_start: notRecorded,
  cmd_record_stop: notRecorded,
  cmd_record_pause: notRecorded,
  cmd_record_resume: notRecorded,
  [CallAction.SEND_DTMF]: { text: 'call.key-error' },
  add_into_call: { text: 'call.add-error', putRight: (uid) => engine('callManager').keepInvited(uid) },
  [CallAction.KICK_MEMBER]: {
    text: 'call.participant-remove-error',
    putRight: (uid) => engine('conferencing').keepMember(uid),
  },
  [CallAction.MUTE_MEMBER]: { text: 'call.participant-mute-error' },
}

const isOver = (uid: string) => !engine('callManager').callSessions.some(({ call }) => call.uid === uid)

const replyTo =
  (action: string, { text, putRight }: Refusal): Route =>
  ({ error_code, actionid }) => {
    const id = textOrEmpty(actionid)
    // Whoever hangs up together with the other side has got what they wanted.
    if (error_code === undefined || (action === CallAction.HANG_UP && isOver(id))) return
    toast.error(t(text), { about: engine('callManager').partyOf(id) })
    putRight?.(id)
  }

export const commandReplies: Record<string, Route> = Object.fromEntries(
  Object.entries(refusals).map(([action, refusal]) => [action, replyTo(action, refusal)]),
)
