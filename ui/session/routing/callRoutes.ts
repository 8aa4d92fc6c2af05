// Calls and conferences: their events, the lists of what is running, and what the PBX has noted of a call.
import type {
  CallDtmfEvent,
  CallEvent,
  CallMetadataReply,
  CallRecordingEvent,
  CallRecord,
  CallsReply,
  CallStateEvent,
  ConferencesReply,
  ParkedCallEvent,
  ParkedCallRecord,
  ParkedCallsReply,
  RoomsReply,
} from '#ui/session/calls.wire.ts'
import { nameOrEmpty } from '#ui/foundation/checks.ts'
import { reconcileOrphanedCalls } from '#ui/session/end/orphanedCalls.ts'
import type { Conferencing } from '#ui/state/engines/ports.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { incrementMissedCallsInLocalStorage, saveCallInLocalStorage } from '#ui/session/localCallRecord.ts'
import { emitter, type CvproxyEvents } from '#ui/state/session/proxyEvents.ts'
import { commandReplies } from '#ui/session/routing/commandReplies.ts'
import { route, type Route } from '#ui/session/routing/route.ts'
import { session } from '#ui/state/session/session.ts'
import type { CallHistoryEvent } from '#ui/calls/callHistory.wire.ts'

/** Of a call or a parked one, with the numbers: each may be anything that a caller's telephone says. */
const NAMES = ['connectedName', 'connectedNum', 'parkee_name', 'parkee_num', 'parker_name'] as const
type NamedCall = Partial<Pick<CallRecord, 'connectedName' | 'connectedNum'> & ParkedCallRecord>

function shortenNames(calls: readonly NamedCall[]): void {
  for (const call of calls) for (const field of NAMES) if (call[field]) call[field] = nameOrEmpty(call[field])
}

type CallOperation = 'startCall' | 'connectCall' | 'updateCall' | 'finishCall'

const call = (operation: CallOperation): Route =>
  route({ texts: ['uid'] }, (event: CallEvent) => {
    shortenNames([event])
    engine('callManager')[operation](event)
    engine('callPopup').open(event)
    if (!session.currentUserId) return
    saveCallInLocalStorage(event)
    // A call that still rings is not missed yet.
    if (operation === 'finishCall') incrementMissedCallsInLocalStorage(event)
  })

const conference = (
  operation: Extract<keyof Conferencing, `conf${Capitalize<string>}`>,
  ...texts: string[]
): Route => route({ texts: ['uid', ...texts] }, (event) => engine('conferencing')[operation](event))

export const callEvents: Record<string, Route> = {
  event_call_started: call('startCall'),
  event_call_connected: call('connectCall'),
  event_call_updated: call('updateCall'),
  event_call_finished: call('finishCall'),
  event_call_state: route({ texts: ['uid'] }, (change: CallStateEvent) =>
    engine('callManager').updateCallState(change),
  ),
  event_call_recording: route({ texts: ['uid'] }, (change: CallRecordingEvent) =>
    engine('callManager').setRecordStatus(change),
  ),
  event_call_parked: route({ texts: ['uid'] }, (parked: ParkedCallEvent) => {
    shortenNames([parked])
    engine('callManager').addToParkedCalls(parked)
  }),
  event_call_dtmf: route({ texts: ['uid', 'digit'] }, (key: CallDtmfEvent) =>
    engine('callManager').takeRemoteDtmf(key),
  ),
  event_call_unparked: route({ texts: ['uid'] }, ({ uid }: { uid: string }) =>
    engine('callManager').removeParkedCall(uid),
  ),
  event_conf_started: conference('confStarted', 'number'),
  event_conf_join: conference('confJoin', 'participant_uid'),
  event_conf_leave: conference('confLeave'),
  event_conf_finished: conference('confFinished'),
  event_conf_mute: conference('confMute'),
  event_conf_talking: conference('confTalking'),
  event_call_history: route({ records: { call: ['id'] } }, ({ call: ended }: CallHistoryEvent) =>
    session.callHistory?.addCallToHistory({ ...ended }),
  ),
  event_missed_calls_count: ({ missed_calls_count }) =>
    session.callHistory?.updateMissedCallsCount(Number(missed_calls_count)),
}

type ResultEvent = {
  [Name in keyof CvproxyEvents]: CvproxyEvents[Name] extends [result: number] ? Name : never
}[keyof CvproxyEvents]

/** A refusal counts as no success. */
const result =
  (event: ResultEvent): Route =>
  ({ result: code }) =>
    emitter.emit(event, Number(code ?? 0))

export const callReplies: Record<string, Route> = {
  ...commandReplies,
  calls: route({ lists: { calls: ['uid'] } }, ({ calls, conferences }: CallsReply) => {
    shortenNames(calls)
    engine('callManager').loadCalls({ calls, conferences })
    reconcileOrphanedCalls(calls satisfies CallRecord[])
  }),
  parked_calls: route({ lists: { calls: ['uid'] } }, ({ calls }: ParkedCallsReply) => {
    shortenNames(calls)
    engine('callManager').loadParkedCalls(calls)
  }),
  cmd_meetme_list: route({ lists: { conferences: ['number'] } }, ({ conferences }: RoomsReply) =>
    engine('conferencing').loadConferences(conferences),
  ),
  conferences: route({ lists: { conferences: ['uid'] } }, ({ conferences }: ConferencesReply) =>
    engine('conferencing').loadOccupiedConferences(conferences),
  ),
  // A refusal ends the synchronisation, too.
  cmd_get_call_history: (reply) => session.callHistory?.handleSyncFinished(reply),
  cmd_get_call_metadata: route({ records: { metadata: [] } }, (reply: CallMetadataReply) =>
    emitter.emit('got-call-metadata', reply),
  ),
  cmd_update_call_subject: result('got-call-subject-update-response'),
  cmd_update_call_notes: result('got-call-notes-update-response'),
  cmd_send_queue_disposition: result('got-disposition-response'),
}
