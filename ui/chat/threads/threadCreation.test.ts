import '#ui/testing/store.ts'
import '#ui/chat/engine/register.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { ThreadEventsInternal } from '#ui/chat/engine/emitter.ts'
import { MSG_TIMEOUT, nowTimestamp } from '#ui/chat/records/message.ts'
import { queuedMessages, sendInNewThread } from '#ui/chat/threads/threadCreation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { message, thread } from '#ui/storage/testing/records.ts'

test('first messages wait by their root: they go in order when it has its thread, and fail when it never does', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const create = vi.spyOn(ChatAPI, 'sessionThreadCreate').mockReturnValue()
  const send = vi.spyOn(ChatAPI, 'messageSend').mockResolvedValue()
  const told = vi.spyOn(toast, 'error').mockReturnValue('')
  for (const id of ['a1', 'b1', 'a2'])
    sendInNewThread(
      message(id, { thread_id: id.charAt(0), timestamp: nowTimestamp(), body: { status: '' } }),
      'Name',
    )
  expect(create.mock.calls.map(([, rootId]) => rootId)).toEqual(['a', 'b'])

  ChatAPI.emitter.emit(ThreadEventsInternal.CREATED, thread('a'))
  vi.advanceTimersByTime(MSG_TIMEOUT)
  ChatAPI.emitter.emit(ThreadEventsInternal.CREATED, thread('b'))
  expect(send.mock.calls.map(([{ id }]) => id)).toEqual(['a1', 'a2'])
  expect(queuedMessages('b')).toMatchObject([{ id: 'b1', status: 'failed' }])
  expect(told).toHaveBeenCalledOnce()
})
