// What the records do by themselves: give up, forget a typist, read a broken file.
import '#ui/testing/page.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { computed, reactive } from 'vue'
import { ChatFeatures, FeatureFlagsEnum } from '#ui/chat/records/chatFeatures.ts'
import { MSG_TIMEOUT, nowTimestamp, type MessageRecord } from '#ui/chat/records/message.ts'
import { constructFileMessage, MessageFactory } from '#ui/chat/records/messageFactory.ts'
import { TypingState } from '#ui/chat/records/typingState.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const make = (fields: Partial<MessageRecord>) =>
  MessageFactory.createMessage({
    session_id: 's',
    type: 'text',
    timestamp: nowTimestamp(),
    body: { content: 'Hi', status: '' },
    ...fields,
  })

test('a message without an acknowledgement fails in time, and whoever watches it sees that', () => {
  const watched = reactive(make({}))
  const status = computed(() => watched.status)
  vi.advanceTimersByTime(MSG_TIMEOUT - 200)
  expect(status.value).toBe('')
  vi.advanceTimersByTime(200)
  expect(status.value).toBe('failed')
  expect(make({ timestamp: nowTimestamp() - 3_600_000_000_000n }).status).toBe('failed')
})

test('a voice message is not given up while it is being uploaded', () => {
  const voice = constructFileMessage(
    new File(['a'], 'a.ogg', { type: 'audio/ogg' }),
    'voice',
    null,
    's',
    'me',
  )
  vi.advanceTimersByTime(2 * MSG_TIMEOUT)
  expect([voice.status, voice.isFileUploaded]).toEqual(['', false])
  // The copy that the view hands over shares the message's body.
  const copy = Object.assign(voice.clone(), {
    content: { id: 'f', name: 'a.ogg' },
    timestamp: nowTimestamp(),
  })
  copy.restartTimer()
  vi.advanceTimersByTime(MSG_TIMEOUT)
  expect(voice.status).toBe('failed')
})

test.each([
  ['{"name":"a.ogg"}', 'a.ogg'],
  ['{', undefined],
  ['null', undefined],
  ['{"name":7,"size":"12"}', '7'],
  ['{"name":{}}', undefined],
  [{}, undefined],
])('a file’s content %j', (content, name) => {
  const message = make({ type: 'file', subtype: 'voice', body: { content, status: 'sent' } })
  expect([message.type, message.file?.name, message.text]).toEqual(['voice', name, ''])
})

test('a typist stays for seven seconds after the latest notice', () => {
  const typing = new TypingState('s')
  typing.push('a')
  typing.push('b')
  vi.advanceTimersByTime(5000)
  typing.push('a')
  expect(typing.typingUsers).toEqual(['b', 'a'])
  vi.advanceTimersByTime(6999)
  expect(typing.typingUsers).toEqual(['a'])
  vi.advanceTimersByTime(1)
  expect(typing.isTyping).toBe(0)
})

test('each feature’s id turns the switch of its name', () => {
  for (const [name, id] of Object.entries(FeatureFlagsEnum)) {
    const off = Object.entries(
      new ChatFeatures([
        { id, enabled: false },
        { id: 26, enabled: false },
      ]),
    ).filter(([, isOn]) => !isOn)
    const own = `${name.replaceAll('_', '')}enabled`.toLowerCase()
    expect(off.map(([key]) => key.toLowerCase())).toEqual(
      name === 'PIN_SESSION' ? [own, 'reorderpinnedsessionsenabled'] : [own],
    )
  }
})
