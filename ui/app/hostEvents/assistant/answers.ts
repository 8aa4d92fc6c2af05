// Answers an assistant's questions about calls and meetings, which the host can't read for itself.
import type { McpBridgeRequest } from '#host/types/assistant.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { store } from '#ui/state/store.ts'

type Handler = (params: Record<string, unknown>) => string | Promise<string>

/** What answers each question. It loads with the first one of its kind. */
const handlers: Record<string, () => Promise<Handler>> = {
  list_call_history: async () => (await import('#ui/app/hostEvents/assistant/calls.ts')).listCallHistory,
  list_scheduled_meetings: async () =>
    (await import('#ui/app/hostEvents/assistant/meetings.ts')).listScheduledMeetings,
}

export function answerAssistant(): void {
  desktopAPI?.mcpBridgeOnRequest((request) => void answer(request))
}

async function answer({ id, name, params }: McpBridgeRequest): Promise<void> {
  try {
    if (!Object.hasOwn(handlers, name)) throw new Error('unknown-tool')
    const handle = await handlers[name]?.()
    const text = store.state.currentUser.user_id ? await handle?.(params) : 'User not logged in'
    desktopAPI?.mcpBridgeSendResponse({ id, ok: true, text: text ?? '' })
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error)
    desktopAPI?.mcpBridgeSendResponse({ id, ok: false, error: reason })
  }
}
