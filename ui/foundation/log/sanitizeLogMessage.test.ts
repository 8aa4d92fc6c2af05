// What must never reach the log, and what has to stay readable for those who look for a fault.
import { expect, test } from 'vitest'
import { CONTENT_HIDDEN, sanitizeLogMessage } from '#ui/foundation/log/sanitizeLogMessage.ts'

const hidden = CONTENT_HIDDEN

test.each([
  [
    'a chat message',
    { action: 'chat_action_send_msg', msg_id: 'm1', msg_type: 'text', body: 'secret words' },
    { action: 'chat_action_send_msg', msg_id: 'm1', msg_type: 'text', body: hidden },
  ],
  [
    'the name of a file',
    { action: 'chat_action_send_msg', msg_type: 'file', body: '{"id":7,"name":"secret.pdf"}' },
    { action: 'chat_action_send_msg', msg_type: 'file', body: { id: 7, name: hidden } },
  ],
  ['a file that is not readable', { msg_type: 'voice', body: 'secret' }, { msg_type: 'voice', body: hidden }],
  [
    'text messages, one and many',
    { event: 'sms_event', to: '+385', message: 'secret', messages: [{ uid: 1, message: 'secret' }, 4] },
    { event: 'sms_event', to: '+385', message: hidden, messages: [{ uid: 1, message: hidden }, 4] },
  ],
  [
    'a message inside an event',
    { event: 'chat_event', message: { id: 'm1', body: { from: 'u1', content: 'secret' } } },
    { event: 'chat_event', message: { id: 'm1', body: { from: 'u1', content: hidden } } },
  ],
  [
    'a list of messages, but not what the system says in it',
    {
      action: 'chat_action_messages',
      messages: [
        { type: 'text', body: { content: 'secret' } },
        { type: 'mention', body: { content: '[u1:Nora] secret' } },
        { type: 'event', body: { content: 'renamed' } },
      ],
    },
    {
      action: 'chat_action_messages',
      messages: [
        { type: 'text', body: { content: hidden } },
        { type: 'mention', body: { content: hidden } },
        { type: 'event', body: { content: 'renamed' } },
      ],
    },
  ],
  [
    'credentials',
    { action: 'agent_login', agent_number: '12', pin: '9876', token: 'abc' },
    { action: 'agent_login', agent_number: '12', pin: hidden, token: hidden },
  ],
])('%s stays out of the log', (_what, message, logged) => {
  expect(JSON.parse(sanitizeLogMessage(JSON.stringify(message)))).toEqual(logged)
})

test('what is no message comes back as it is', () => {
  expect(sanitizeLogMessage('ping {')).toBe('ping {')
})
