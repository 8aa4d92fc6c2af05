// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import '#ui/chat/engine/register.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { h } from 'vue'
import { provideListContext } from '#ui/chat/messages/listContext.ts'
import MessagesListItem from '#ui/chat/messages/MessagesListItem.vue'
import { nowTimestamp } from '#ui/chat/records/message.ts'
import { Emitter } from '#ui/foundation/emitter.ts'
import { message, session } from '#ui/storage/testing/records.ts'
import { mount } from '#ui/testing/mount.ts'

test('in a chat that stays open over night, today becomes yesterday', async () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 3, 23, 59) })
  onTestFinished(() => void vi.useRealTimers())
  const written = message('late', { timestamp: nowTimestamp() })
  const marks = { isThreadLink: false, isOwn: true, startsRun: true, showDate: true }
  const { root, unmount } = mount({
    setup() {
      const chatSession = session('s')
      provideListContext({
        bus: new Emitter(),
        contextId: 'chat',
        chatSession,
        isInactive: false,
        pinnedMsgId: '',
      })
      return () => h(MessagesListItem, { message: written, ...marks })
    },
  })
  onTestFinished(unmount)
  const label = () => root.querySelector('.separator')?.textContent
  expect(label()).toBe('Today')
  await vi.advanceTimersByTimeAsync(61_000)
  expect(label()).toBe('Yesterday')
})
