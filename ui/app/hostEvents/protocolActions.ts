// Links that were opened outside the program: a number to dial, or a command for the recording of the running call.
import type { ProtocolAction } from '#host/types/app.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { emitter, RecordCommand } from '#ui/state/session/proxyEvents.ts'

export function takeProtocolAction(action: ProtocolAction): void {
  if (action.type === 'dial') void dispatch('setClickToDialNumber', action.number)
  else recordFirstCall(action.type === 'pauserec' ? RecordCommand.PAUSE : RecordCommand.RESUME)
}

/** Only for accounts that may record at will. */
function recordFirstCall(command: RecordCommand): void {
  const uid = engine('callManager')?.callSessions[0]?.call.uid
  if (uid && store.state.enhancedServices.includes('inst_rec')) emitter.emit('call-record', uid, command)
}
