// Tells the user why something they asked of the meeting server came to nothing.
import { t } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { MeetingRequestError } from '#ui/meetings/engine/service/connectorModule.ts'

/** In the server's words; what was wrong with a form stands in the details. */
export function reasonOf(error: unknown): string {
  const refusal = error instanceof MeetingRequestError ? error.refusal : null
  if (!refusal) return t('meeting.failed-to-establish-connection-with-meeting')
  const details = refusal.status === 422 ? (refusal.details ?? []) : []
  return details.map(({ message }) => message).join(', ') || (refusal.message ?? '')
}

/** @param text what has failed */
export function tellFailure(text: string, error: unknown): void {
  logger.meeting.warn('A request failed', { error: String(error) })
  toast.error(`${text}\n${t('common.reason')} ${reasonOf(error)}`)
}
