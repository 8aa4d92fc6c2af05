// Writes into the log what the login machine is told and where that leads, without the credentials in it.
import type { InspectionEvent } from 'xstate'
import { logger, LogLevel } from '#ui/foundation/logger.ts'

const credentials: readonly string[] = ['password', 'newPassword', 'otp', 'agentPin', 'pin']

/** A copy for the log, wherever in the event a credential stands. */
function withoutCredentials(event: object): Record<string, unknown> {
  const text = JSON.stringify(event, (name, value: unknown) =>
    credentials.includes(name) && value ? '**Content hidden**' : value,
  )
  return JSON.parse(text) as Record<string, unknown>
}

/** Follows the machine itself, not the steps that it runs. */
export function inspect(inspection: InspectionEvent): void {
  if (!logger.app.isEnabled(LogLevel.DEBUG) || inspection.actorRef.sessionId !== inspection.rootId) return
  if (inspection.type === '@xstate.event')
    logger.app.debug(`[LOGIN] | ← Event: ${inspection.event.type}`, withoutCredentials(inspection.event))
  else if (inspection.type === '@xstate.snapshot' && 'value' in inspection.snapshot)
    logger.app.debug(`[LOGIN] | → State: ${String(inspection.snapshot.value)}`)
}
