// Has the main window's page answer what only it knows: calls and meetings.
import { randomUUID } from 'node:crypto'
import * as z from 'zod'
import { handle } from '#host/main/requests.ts'
import { state } from '#host/main/state.ts'
import { pushToMain } from '#host/main/windows/windows.ts'
import type { McpBridgeResponse } from '#host/types/assistant.ts'

const ANSWER_MS = 10_000
const UNAVAILABLE = 'renderer-unavailable'

const answer: z.ZodType<McpBridgeResponse> = z.union([
  z.object({ id: z.string(), ok: z.literal(true), text: z.string() }),
  z.object({ id: z.string(), ok: z.literal(false), error: z.string() }),
])

const waiting = new Map<string, (answer: McpBridgeResponse) => void>()

export function listenForAnswers(): void {
  handle('mcpBridgeSendResponse', { from: ['main'], args: [answer], lenient: true }, ([given]) =>
    waiting.get(given.id)?.(given),
  )
}

export async function askPage(name: string, params: Record<string, unknown>): Promise<string> {
  if (!state.mainWindow || state.mainWindow.isDestroyed()) throw new Error(UNAVAILABLE)
  const id = randomUUID()
  const settled = Promise.withResolvers<McpBridgeResponse>()
  const timer = setTimeout(() => settled.resolve({ id, ok: false, error: UNAVAILABLE }), ANSWER_MS)
  waiting.set(id, settled.resolve)
  try {
    pushToMain('mcpBridgeOnRequest', { id, name, params })
    const given = await settled.promise
    if (given.ok) return given.text
    throw new Error(given.error)
  } finally {
    clearTimeout(timer)
    waiting.delete(id)
  }
}
