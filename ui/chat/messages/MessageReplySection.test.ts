// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import '#ui/chat/engine/register.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { h } from 'vue'
import { emitter } from '#ui/chat/engine/emitter.ts'
import MessageReplySection from '#ui/chat/messages/MessageReplySection.vue'
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'
import { message } from '#ui/storage/testing/records.ts'
import { mount } from '#ui/testing/mount.ts'

test('a quote goes with the message that it shows', async () => {
  let body = { from: 'anna', content: 'Secret', deleted: false }
  const getById = () => Promise.resolve(message('quoted', { body }))
  vi.spyOn(DatabaseServiceFactory, 'get').mockReturnValue({ getById } as never)
  const reply = message('reply', { reply_msg_id: 'quoted' })
  const { root, unmount } = mount({ render: () => h(MessageReplySection, { message: reply }) })
  onTestFinished(() => {
    unmount()
    vi.restoreAllMocks()
  })
  await vi.waitFor(() => expect(root.textContent).toContain('Secret'))
  body = { from: 'anna', content: '', deleted: true }
  emitter.emit('chat_messages_deleted', { sessionId: 's', msgIds: ['quoted'] })
  await vi.waitFor(() => expect(root.textContent).toMatch(/deleted/i))
})
