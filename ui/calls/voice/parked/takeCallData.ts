// A parked call as the list and the warning show it.
import { t } from '#ui/foundation/internationalisation.ts'
import type { ParkedCallRecord } from '#ui/session/calls.wire.ts'
import type { Contact } from '#ui/state/directory/contact.ts'
import { readableNumber } from '#ui/state/directory/phoneNumber.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { store } from '#ui/state/store.ts'

export interface TakeCallData {
  parkedCall: ParkedCallRecord
  /** The colleague who waits, if it is one. */
  contact: Contact | undefined
  matchedName: string
  parkedBy: string
}

export function takeCallDataOf(parkedCall: ParkedCallRecord): TakeCallData {
  const { uid, parkee_name, parkee_num, parker_name, parker_num } = parkedCall
  return {
    parkedCall,
    contact: store.state.contacts?.getByExtension(parkee_num),
    matchedName: readableNumber(
      store.state.callmanager.parkedCallContactMatches[uid]?.name || parkee_name || parkee_num,
    ),
    parkedBy: `${t('call.call-parking-parked-by')} ${parker_name || parker_num}`,
  }
}

export const takeCall = ({ slot }: ParkedCallRecord): void => emitter.emit('make-call', String(slot))
