// The talk with the target of an attended transfer, for which the other party waits: when it begins, and that it is over.
import { unholdCallSession } from '#ui/calls/engine/callmanager/callActions.ts'
import { getCallContactName } from '#ui/calls/engine/callmanager/callerNames.ts'
import type { SessionContext as Context } from '#ui/calls/engine/callmanager/sessionMutations.ts'
import { findCallSessionByUid } from '#ui/calls/engine/callmanager/state.ts'
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import type { CallRecord } from '#ui/session/calls.wire.ts'
import { readableNumber } from '#ui/state/directory/phoneNumber.ts'
import { dispatch, store } from '#ui/state/store.ts'

/** Time enough for a look at the screen. */
const SHOWN_MS = 6000

/**
 * The PBX names the target first, and the other party again when the target can't be reached, declines or hangs up. Of numbers
 * outside nothing else tells that.
 * @returns whether the user is back with the other party, who may be anonymous
 */
export function followConsultation({ commit }: Context, session: CallSession, record: CallRecord): boolean {
  const { uid, connectedNum } = record
  const { supervisedTransfer, consultation, originalConnectedNum } = session
  const isBack = !!consultation && connectedNum === originalConnectedNum
  if (!supervisedTransfer || isBack) commit('SET_CONSULTATION', { uid, record: null })
  else if (isNamed(record) && connectedNum !== originalConnectedNum) {
    commit('SET_CONSULTATION', { uid, record })
    // From now on the PBX has the other party wait, and the target has to hear the user, unless they speak with somebody else.
    if (!consultation && session.softphone_options.onHold && !store.getters['callmanager/isSoftphoneInUse'])
      unholdCallSession(session)
  }
  if (!supervisedTransfer || !isBack) return false
  commit('SET_SUPERVISED_UI', { uid, isSupervised: false })
  tellParty(session, record, getCallContactName(uid) || session.contactName)
  return true
}

/** Otherwise the PBX doesn't know yet who is at the other end. */
export const isNamed = ({ connectedNum }: CallRecord): boolean =>
  !!connectedNum && connectedNum !== '<unknown>'

/** The PBX has refused it, or one of the others has gone: the user speaks with whom the PBX has named last. */
export function endConsultation({ state, commit }: Context, uid: string): void {
  const session = findCallSessionByUid(state, uid)
  commit('SET_SUPERVISED_UI', { uid, isSupervised: false })
  if (!session?.consultation) return
  const { consultation } = session
  commit('SET_CONSULTATION', { uid, record: null })
  // A queue's call stays its caller's: what the agent hands in after it is about them.
  if (!session.isQueueCall) void dispatch('callmanager/updateCall', consultation)
  tellParty(session, consultation)
}

/** The PBX has refused to end it: the other party still waits. */
export function resumeConsultation({ state, commit }: Context, uid: string): void {
  const record = findCallSessionByUid(state, uid)?.consultation
  if (!record) return
  commit('SET_SUPERVISED_UI', { uid, isSupervised: true, targetExtension: record.connectedNum })
  commit('SET_CONSULTATION', { uid, record })
}

/** Whoever speaks has to know who hears it. That is somebody else while the call is on hold, and nobody once it is hung up. */
function tellParty(
  { softphone_options, sip_session }: CallSession,
  { connectedName, connectedNum }: CallRecord,
  knownName?: string | null,
): void {
  if (softphone_options.onHold || sip_session?.isHungUp) return
  const name = readableNumber(knownName || connectedName || connectedNum || t('call.unknown-caller'))
  toast.info(t('call.speaking-with', { name }), { timeout: SHOWN_MS })
}
