// Tells the user why a request to the meeting server has failed.
import { t } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { MeetingRequestError } from '#ui/meetings/engine/service/connectorModule.ts'

/** Gives the reason in the server's words. For a form with mistakes, the details say what is wrong. */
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
