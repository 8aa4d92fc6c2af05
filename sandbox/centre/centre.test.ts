import { afterAll, beforeAll, expect, test } from 'vitest'
import { OmniContentType, type OmniHttpActions } from '#ui/contactCentre/omni.wire.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { startSandbox } from '#sandbox/index.ts'
import type { Sandbox } from '#sandbox/types.ts'
import { TestAgent } from './testAgent.ts'

let sandbox: Sandbox
let agnieszka: TestAgent
let samuel: TestAgent
let oluwaseun: TestAgent
beforeAll(async () => {
  sandbox = await startSandbox()
  ;[agnieszka, samuel, oluwaseun] = await Promise.all([
    TestAgent.signIn(sandbox, 'agnieszka'),
    TestAgent.signIn(sandbox, 'samuel', { edition: 4 }),
    TestAgent.signIn(sandbox, 'oluwaseun'),
  ])
})
afterAll(() => sandbox.close())

const say = (ticket_id: string, msg_id: string, message: string, isPrivate = false) => ({
  ticket_id,
  msg_id,
  message,
  type: OmniContentType.TEXT,
  private: isPrivate,
  files: [],
  data: null,
})

test('of two who pick a conversation one has it, and what is sent twice reaches the customer once', async () => {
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

test('a conversation that leaves a queue leaves the lists of its members, but not a supervisor’s', async () => {
  const id = sandbox.control.centre.write('Hello', { channel: OmniChannel.SMS })
  const transfer = { ticket_id: id, queue_id: 'mail' }
  await expect(agnieszka.ask('transfer_chat', { ...transfer, agent_id: oluwaseun.id })).rejects.toThrow('7')
  await expect(agnieszka.ask('transfer_chat', { ...transfer, queue_id: '501' })).rejects.toThrow('16')
  await agnieszka.ask('transfer_chat', transfer)
  expect(await oluwaseun.next('remove_ticket')).toEqual({ ticket_id: id })
  await expect(oluwaseun.ask('get_msg', { ticket_id: id })).rejects.toThrow('13')
  expect(await samuel.ask('get_msg', { ticket_id: id })).toMatchObject({ chat_member: true })
})

test('a whisper reaches the agent and no customer; who reads along has their own unread messages', async () => {
  const id = sandbox.control.centre.write('Anybody?', { channel: OmniChannel.FACEBOOK })
  await expect(samuel.ask('supervise_chat', { ticket_id: id })).rejects.toThrow('21')
  await agnieszka.ask('pick_chat', { ticket_id: id })
  await agnieszka.ask('send_msg', say(id, 'answer', 'Yes'))
  await samuel.ask('supervise_chat', { ticket_id: id })
  expect(await samuel.next('supervise_chat_event')).toMatchObject({ supervised: true, unread_msgs: 0 })
  await samuel.ask('send_msg', say(id, 'whisper', 'Ask for the model', true))
  expect(await agnieszka.next('message_received')).toMatchObject({ private: true, from: samuel.id })
})

test('WhatsApp takes free answers for a day after the customer’s last message, and templates at any time', async () => {
  const { centre } = sandbox.control
  const customer = { id: '+12025550199', name: 'Ann' }
  const id = centre.write('Hello', { channel: OmniChannel.WHATSAPP, customer })
  await agnieszka.ask('pick_chat', { ticket_id: id })
  centre.age(id, 25)
  await agnieszka.ask('send_msg', say(id, 'late', 'Sorry, we were closed.'))
  await agnieszka.ask('send_msg', { ...say(id, 'template', 'Hello Ann'), type: OmniContentType.TEMPLATE })
  await expect.poll(() => centre.received(id).map(({ message }) => message)).toEqual(['Hello Ann'])
})

test('a live chat ends with the customer’s mark, and counts from then on', async () => {
  const { centre } = sandbox.control
  const mine = async () =>
    JSON.parse(String((await agnieszka.fetch('get_my_performance_stats')).bytes)) as object
  const { completed_conversations } = (await mine()) as { completed_conversations: number }
  const id = centre.write('Hello')
  await agnieszka.ask('pick_chat', { ticket_id: id })
  await agnieszka.ask('send_msg', say(id, 'bye', 'Good bye'))
  await agnieszka.ask('close_chat', { ticket_id: id })
  expect(await agnieszka.next('message_received')).toMatchObject({ survey: true, from: 'BOT' })
  await expect(agnieszka.ask('ticket_status_change', { ticket_id: id, status: 'Solved' })).rejects.toThrow(
    '27',
  )
  centre.write('4, thank you')
  expect(await agnieszka.next('ticket_closed')).toEqual({ ticket_id: id, closer: agnieszka.id })
  expect(await mine()).toMatchObject({ completed_conversations: completed_conversations + 1 })
  const { bytes } = await agnieszka.fetch('get_closed_conversations', JSON.stringify({ conversation_id: id }))
  expect(JSON.parse(String(bytes))).toMatchObject({ total: 1, rows: [{ agent_rate: 4, queue: 'live-chat' }] })
})

test('files come back as they were sent; foreign queues and templates are refused to agents', async () => {
  const picture = sandbox.control.centre.write('Look', { files: ['pier'] })
  const [file] = sandbox.control.centre.conversation(picture).messages.at(-1)?.metadata?.files ?? []
  const { bytes } = await agnieszka.fetch('download_file', undefined, `file_id=${file?.id}`)
  const stored = JSON.parse(String((await agnieszka.fetch('upload_file', bytes, 'name=mast.jpg')).bytes)) as {
    id: string
    thumbnail: string
  }
  expect(stored).toMatchObject({ type: 'image', size: bytes.length, thumbnail: `${stored.id}_thumb.jpg` })
  expect((await oluwaseun.fetch('download_file', undefined, `file_id=${stored.id}`)).bytes).toEqual(bytes)
  expect((await oluwaseun.fetch('download_file', undefined, `file_id=${stored.thumbnail}`)).status).toBe(200)

  const inMail = JSON.stringify({ queues: ['mail'] })
  expect((await oluwaseun.fetch('get_closed_conversations', inMail)).status).toBe(403)
  expect((await samuel.fetch('get_closed_conversations', inMail)).status).toBe(200)
  expect((await agnieszka.fetch('delete_wa_template', JSON.stringify({ name: 'welcome' }))).status).toBe(403)
})

test('a template is written to each WhatsApp number that takes it, and is deleted where it can be', async () => {
  const read = async (action: keyof OmniHttpActions, body?: object) =>
    JSON.parse(String((await samuel.fetch(action, body && JSON.stringify(body))).bytes)) as object
  const lift = sandbox.control.centre.refuseTemplates('+46313900652')
  const payload = { text: 'Your station {{1}} is ready.', example_args: ['12'] }
  const written = await read('create_wa_template', { name: 'station_ready', language: 'en', payload })
  expect(written).toMatchObject([{ api_response_status: 201 }, { api_response_status: 400 }])
  expect(await read('delete_wa_template', { name: 'welcome' })).toMatchObject({
    endpoints: ['+46313900651'],
    failed_endpoints: ['+46313900652'],
  })
  expect(await agnieszka.next('wa_template_deleted')).toEqual({
    name: 'welcome',
    endpoints: ['+46313900651'],
  })
  lift()
})
