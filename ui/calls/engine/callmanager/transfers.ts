// Hands a call to another number: at once, or after a word with whoever answers there.
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { logger } from '#ui/foundation/logger.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { dispatch, store } from '#ui/state/store.ts'

type OfCall = Pick<CallSession, 'call'>

/** Whether the call has a uid. The PBX knows nothing yet of a call without one, and can't be asked to do anything with it. */
export function hasUid({ call }: OfCall): boolean {
  if (!call.uid) logger.app.error('Operation failed: Missing call UID')
  return !!call.uid
}

/** The number that leads to the extension's mailbox; empty where the PBX names no code for that. */
export function voicemailNumberOf(extension: string): string {
  const code = store.getters.getCorvaneConfigFieldValue('cmd_vm_transfer')
  return code && extension ? `*${code}${extension}` : ''
}

export function transferBlind(session: CallSession, number: string): void {
  if (!hasUid(session)) return
  const { uid } = session.call
  emitter.emit('transfer-blind', uid, number)
  void dispatch('callmanager/setBlindTransferUI', { uid, isBlindTransfer: true })
}

export function transferAttended(session: CallSession, number: string): void {
  if (!hasUid(session)) return
  const { uid } = session.call
  void dispatch('callmanager/setSupervisedUI', { uid, isSupervised: true, targetExtension: number })
  emitter.emit('transfer-attended', uid, number)
}
