// @vitest-environment happy-dom
// What a past meeting's chat asks for when a part of it can't be had.
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { ConnectorModule } from '#ui/meetings/engine/service/connectorModule.ts'
import ChatRecords from '#ui/meetings/history/ChatRecords.vue'
import { MeetingMessageSQLiteService, MeetingParticipantSQLiteService } from '#ui/storage/facades.ts'
import { mount } from '#ui/testing/mount.ts'

test('a second try for the people asks for no message twice', async () => {
  vi.spyOn(MeetingMessageSQLiteService, 'getMeetingMessages').mockResolvedValue([])
  vi.spyOn(MeetingMessageSQLiteService, 'addMeetingMessages').mockResolvedValue()
  vi.spyOn(MeetingParticipantSQLiteService, 'getMeetingParticipants').mockResolvedValue([])
  vi.spyOn(MeetingParticipantSQLiteService, 'addMeetingParticipants').mockResolvedValue()
  const chat = Promise.withResolvers<unknown>()
  const people = vi.fn().mockResolvedValue([{ uuid: 'a', name: 'Ann' }])
  people.mockResolvedValueOnce([{ message: 'The chats are being moved' }])
  const asked = vi.spyOn(ConnectorModule, 'request')
  asked.mockImplementation((action) => (action === 'getChatHistory' ? chat.promise : people()) as never)
  const { root } = mount(ChatRecords, { meetingId: '7' })
  // The chat is slow, and whoever is offered a second try takes it.
  await new Promise((done) => setTimeout(done))
  root.querySelector('button')?.click()
  chat.resolve({ data: [{ id: 'm', sender_uuid: 'a', body: 'Hello' }], pagination: {} })
  await vi.waitUntil(() => root.querySelector('button, .chat-records'))
  root.querySelector('button')?.click()
  await vi.waitUntil(() => root.querySelector('.chat-records'))
  expect(asked.mock.calls.filter(([action]) => action === 'getChatHistory')).toHaveLength(1)
})
