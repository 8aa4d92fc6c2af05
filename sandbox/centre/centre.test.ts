import { afterAll, beforeAll, expect, test } from 'vitest'
import { OmniContentType } from '#ui/contactCentre/omni.wire.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { startSandbox } from '../index.ts'
import type { Sandbox } from '../types.ts'
import { TestAgent } from './testing.ts'

let sandbox: Sandbox
beforeAll(async () => {
  sandbox = await startSandbox()
})
afterAll(() => sandbox.close())

const say = (ticket_id: string, msg_id: string, message: string, more = {}) => ({
  ticket_id,
  msg_id,
  message,
  type: OmniContentType.TEXT,
  private: false,
  files: [],
  data: null,
  ...more,
})

test('an agent has what two have picked, answers once, and the customer gets it', async () => {
  const [agnieszka, samuel] = await Promise.all([
    TestAgent.signIn(sandbox, 'agnieszka'),
    TestAgent.signIn(sandbox, 'samuel', { edition: 4 }),
  ])
  const id = sandbox.control.centre.write('Is 2 < 3?', { channel: OmniChannel.WHATSAPP })
  const created = await agnieszka.next('ticket_created')
  expect([created.ticket_id, created.unread_msgs, created.last_message?.message]).toEqual([
    id,
    1,
    'Is 2 &lt; 3?',
  ])

  await agnieszka.ask('pick_chat', { ticket_id: id })
  await expect(samuel.ask('pick_chat', { ticket_id: id })).rejects.toThrow('14')
  expect(await samuel.next('ticket_assigned')).toEqual({ ticket_id: id, agent_id: agnieszka.id })
  await expect(samuel.ask('send_msg', say(id, 'm0', 'No'))).rejects.toThrow('10')

  await agnieszka.ask('send_msg', say(id, 'm1', 'Yes'))
  await agnieszka.ask('send_msg', say(id, 'm1', 'Yes'))
  const renamed = await agnieszka.next('replace_msg_id')
  expect((await agnieszka.next('message_seen')).message_id).toBe(renamed.new)
  const page = await agnieszka.ask('get_msg', { ticket_id: id })
  expect(page.messages.filter(({ from }) => from === agnieszka.id).map(({ id: own }) => own)).toEqual([
    renamed.new,
  ])
})
