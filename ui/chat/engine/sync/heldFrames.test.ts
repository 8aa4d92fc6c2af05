// @vitest-environment happy-dom
import '#ui/testing/page.ts'
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import '#ui/chat/engine/register.ts'
import { holdEvents, replay } from '#ui/chat/engine/sync/heldFrames.ts'
import { CvpEvent } from '#ui/session/cvpEvent.ts'
import { handleChatEvent } from '#ui/session/routing/chatEvents.ts'
import { store } from '#ui/state/store.ts'

vi.mock('#ui/session/routing/chatEvents.ts', () => ({ handleChatEvent: vi.fn() }))

test('of what happened in the moment of the file, nothing counts twice', () => {
  holdEvents()
  for (const timestamp of [4n, 5n, 6n])
    store.state.chat.pendingChatEvents.enqueue(
      new CvpEvent({ type: 'event', event: 'chat_event_msg_received', timestamp }),
    )
  replay(5n)
  expect(vi.mocked(handleChatEvent).mock.calls.map(([{ timestamp }]) => timestamp)).toEqual([6n])
})
