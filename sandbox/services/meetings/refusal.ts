// What the meeting server's clients are told of a request that isn't granted.
import { z } from 'zod'
import type { MeetingRefusal } from '#ui/meetings/meetings.wire.ts'
import { Refusal } from '#sandbox/server/refusal.ts'

/** The code of an invalid request. Its reasons stand in a list. */
export const INVALID = 422

export function explain(error: unknown): MeetingRefusal {
  const issues = error instanceof z.ZodError ? error.issues : undefined
  if (!issues && !(error instanceof Refusal)) throw error
  const status = error instanceof Refusal ? error.code : INVALID
  const reasons = (issues ?? [error as Refusal]).map(({ message }) => ({ message }))
  return status === INVALID
    ? { error_code: status, status, message: 'Validation failed', details: reasons }
    : { error_code: status, status, message: reasons[0]?.message ?? '' }
}
