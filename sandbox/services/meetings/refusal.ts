// A request to the meeting server that isn't granted, and what the client is told.
import { z } from 'zod'
import type { MeetingRefusal } from '#ui/meetings/meetings.wire.ts'

export class Refusal extends Error {
  readonly record: MeetingRefusal

  constructor(status: number, message: string, details?: { message: string }[]) {
    super(message)
    this.record = { error_code: status, status, message, ...(details && { details }) }
  }
}

export function explain(error: unknown): MeetingRefusal {
  if (error instanceof Refusal) return error.record
  if (!(error instanceof z.ZodError)) throw error
  return new Refusal(
    422,
    'Validation failed',
    error.issues.map(({ message }) => ({ message })),
  ).record
}
