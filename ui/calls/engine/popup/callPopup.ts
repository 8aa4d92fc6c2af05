// Opens an address of the user's choosing, typically a CRM's, when a call with an outside party starts, is answered
// or ends.
import { stringify as stringifyExactly } from 'lossless-json'
import { fillMacros, type MacroValues } from '#ui/calls/engine/popup/macros.ts'
import { addressToOpen, originOf } from '#ui/calls/engine/popup/popupDecision.ts'
import { logger } from '#ui/foundation/logger.ts'
import type { CallEvent } from '#ui/session/calls.wire.ts'
import { CallPopupType, EventNameToSettingName } from '#ui/state/preferences/callPopup.ts'
import { store } from '#ui/state/store.ts'

const nowInSeconds = () => Math.ceil(Date.now() / 1000)

const openers: Record<CallPopupType, (address: string) => unknown> = {
  [CallPopupType.NEW_TAB]: (address) => window.open(address, '_blank', 'noopener'),
  [CallPopupType.NEW_WINDOW]: (address) => window.open(address, '', 'fullscreen=yes,status=yes,noopener'),
  [CallPopupType.SILENT_MODE]: (address) => fetch(address, { mode: 'no-cors' }).catch(() => undefined),
}

export class CallPopup {
  /** By the id in the PBX's call records. */
  readonly #callAnsweredTimestamps = new Map<string, number>()
  #lastReport: string | undefined

  /** @param knownId the call's `cdr_uid` by earlier reports: only the first is sure to have it */
  open(reported: CallEvent, knownId = ''): void {
    const { event } = reported
    if (event === 'event_call_updated') return
    // Some PBXs send the same report twice, which is still one thing that has happened.
    const report = stringifyExactly(reported)
    if (report === this.#lastReport) return
    this.#lastReport = report
    const cdr_uid = reported.cdr_uid || knownId
    const call = { ...reported, cdr_uid }
    if (event === 'event_call_connected') this.#callAnsweredTimestamps.set(cdr_uid, nowInSeconds())
    const trigger = store.state.preferences.callPopup[EventNameToSettingName[event]]
    const address = fillMacros(addressToOpen(call, trigger), this.#macroValues(call))
    if (event === 'event_call_finished') this.#callAnsweredTimestamps.delete(cdr_uid)
    // An address of another kind could run a script here or start a program. A queue's address isn't even the user's own.
    if (/^https?:\/\//i.test(address)) openers[trigger.popupType](address)
    else if (address) logger.app.warn('The call pop-up opens only http and https addresses')
  }

  #macroValues(call: CallEvent): MacroValues {
    const now = nowInSeconds()
    const origin = originOf(call)
    return {
      '%callerid%': call.connectedNum,
      '%callerid_name%': call.connectedName,
      '%ext%': call.number,
      '%ext_name%': store.state.currentUser.name,
      '%duration%': now - (this.#callAnsweredTimestamps.get(call.cdr_uid) ?? now),
      '%callid%': call.cdr_uid,
      '%did%': call.did_called,
      '%direction%': call.incoming === 1 ? 'inbound' : 'outbound',
      '%queue_number%': origin?.number,
      '%queue_name%': origin?.name,
    }
  }
}
