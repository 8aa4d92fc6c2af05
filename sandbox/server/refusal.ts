// A request that isn't granted, with a code that its client knows.
import { z } from 'zod'

export class Refusal extends Error {
  readonly code: number

  constructor(code: number, message: string) {
    super(message)
    this.code = code
  }
}

/** Makes the answer to a web request from what its handler has thrown. The client finds the reason under `key`. */
export function refuse(error: unknown, key = 'message'): Response {
  if (error instanceof Refusal) return Response.json({ [key]: error.message }, { status: error.code })
  if (!(error instanceof z.ZodError || error instanceof SyntaxError)) throw error
  return Response.json({ [key]: 'The request is malformed.' }, { status: 400 })
}
