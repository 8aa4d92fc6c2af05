// What a link from outside can ask for: a number to dial, or a pause in the recording of the running call.
import { engine } from '#ui/state/engines/engines.ts'
import { emitter, RecordCommand } from '#ui/state/session/proxyEvents.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { EnhancedService } from '#ui/state/values.ts'
import type { ProtocolAction } from '#host/types/app.ts'

const commands = new Map<string, RecordCommand>([
  ['pauserec', RecordCommand.PAUSE],
  ['resumerec', RecordCommand.RESUME],
])

/** True for a recording command, whether or not there is a call and the account may record at will. */
export function handleRecordingCommand(payload: string): boolean {
  const command = commands.get(payload.trim().toLowerCase())
  if (command === undefined) return false
  if (!store.state.enhancedServices.includes(EnhancedService.INSTANT_RECORDING)) return true
  const uid = engine('callManager').callSessions[0]?.call.uid
  if (uid) emitter.emit('call-record', uid, command)
  return true
}

/** A link that was opened outside the desktop program. */
export function takeProtocolAction(action: ProtocolAction): void {
  if (action.type === 'dial') void dispatch('setClickToDialNumber', action.number)
  else handleRecordingCommand(action.type)
}
