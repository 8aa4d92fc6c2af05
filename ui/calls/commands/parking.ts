// The PBX's parking lots, and how a call gets into one.
import { watch } from 'vue'
import { partyOf } from '#ui/calls/engine/callmanager/callerNames.ts'
import { findCallSessionByUid } from '#ui/calls/engine/callmanager/state.ts'
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { CallParkingModalType } from '#ui/foundation/settingsStorageService.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import type { ParkingLotRecord } from '#ui/session/configuration.wire.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { store } from '#ui/state/store.ts'

export function defaultParkingLot(): ParkingLotRecord {
  const field = store.getters.getCorvaneConfigFieldValue
  return {
    name: t('common.default'),
    ext: field('cmd_cpark') ?? '',
    start: Number(field('cmd_cpark_start') || NaN),
    end: Number(field('cmd_cpark_end') || NaN),
  }
}

/** Undefined where the PBX doesn't tell the lot's slots. */
export function freeSlotsOf({ start, end }: ParkingLotRecord): number | undefined {
  const slots = end - start + 1
  const occupied = store.state.callmanager.parkedCalls.filter(({ slot }) => slot >= start && slot <= end)
  return Number.isNaN(slots) ? undefined : Math.max(0, slots - occupied.length)
}

export async function startParkingProcedure(session: CallSession, { ext }: ParkingLotRecord): Promise<void> {
  const callId = session.call.uid
  const isOver = new AbortController()
  const unwatch = watch(
    () => !findCallSessionByUid(store.state.callmanager, callId)?.incall,
    () => isOver.abort(),
  )
  const isConfirmed = await useConfirmDialog().confirm(
    {
      title: t('call.call-parking'),
      about: partyOf(session),
      description: [t('call.call-parking-modal-proceed'), t('call.call-parking-modal-description')],
      confirmLabel: t('call.park'),
      rememberKey: CallParkingModalType.PARK_CALL,
    },
    isOver.signal,
  )
  unwatch()
  if (!isConfirmed) return
  if (ext === defaultParkingLot().ext) emitter.emit('call-park-default-lot', { callId })
  else emitter.emit('call-park', { callId, parkingLot: ext, tenantCode: store.state.socket.tenantCode })
}
