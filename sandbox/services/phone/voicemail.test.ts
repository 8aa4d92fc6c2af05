import { afterEach, beforeEach, expect, test } from 'vitest'
import type { VoicemailsReply } from '#ui/session/voicemail.wire.ts'
import { startSandbox } from '#sandbox/index.ts'
import { levelOf } from '#sandbox/telephony/media/sound.ts'
import { TestClient } from '#sandbox/testClient.ts'
import type { Sandbox } from '#sandbox/types.ts'

const email = 'nora@larkfield.test'
let sandbox: Sandbox
let nora: TestClient
beforeEach(async () => {
  sandbox = await startSandbox()
  nora = await TestClient.signIn(sandbox, email)
})
afterEach(() => sandbox.close())

const listing = async (client = nora) => (await client.next('voicemails')) as unknown as VoicemailsReply
const fetchFile = async (folder: string, file_name: string) => {
  const { content, format } = await nora.ask({ action: 'get_voicemail', folder, file_name })
  return { format, file: Buffer.from(String(content), 'base64') }
}
const samplesOf = (wav: Buffer) => new Int16Array(Uint8Array.from(wav.subarray(44)).buffer)

test('the listing comes with the first requests; after a move all clients get it, with the files numbered anew', async () => {
  const elsewhere = await TestClient.signIn(sandbox, email)
  nora.send({ action: 'init', actions: [] })
  const before = await listing()
  expect([before.urgent?.length, before.new.length, before.old.length]).toEqual([2, 4, 6])

  nora.send({ action: 'move_voicemail', folder: 'new', file_name: 'msg0000', to_folder: 'old' })
  const after = await listing(elsewhere)
  expect(after.new[0]).toEqual({ ...before.new[1], file_name: 'msg0000' })
  expect(after.old.at(-1)).toEqual({ ...before.new[0], file_name: 'msg0006' })

  const gone = { folder: 'new', file_name: 'msg0003' }
  expect(await nora.ask({ action: 'delete_voicemail', ...gone })).toHaveProperty('error_code')
  expect(await nora.ask({ action: 'get_voicemail', ...gone })).toHaveProperty('error_code')
})

test('a message has sound of its listed length, as WAV or as MP3', async () => {
  sandbox.control.voicemail.empty(email)
  for (const format of ['wav', 'mp3'] as const)
    sandbox.control.voicemail.leave(email, { duration: 5, format })
  const wav = await fetchFile('new', 'msg0000')
  expect(samplesOf(wav.file)).toHaveLength(5 * 8000)
  expect(levelOf(samplesOf(wav.file))).toBeGreaterThan(0.02)
  const mp3 = await fetchFile('new', 'msg0001')
  expect(mp3.format).toBe('.mp3')
  expect((mp3.file.length * 8) / 32_000).toBeCloseTo(5, 0)
})

test('a ringing call that is sent to voicemail leaves what the caller says', async () => {
  const caller = sandbox.control.calls.ring(email, { from: '102' })
  await nora.ask({ action: 'transfer_blind', call_id: caller.uid, number: '*125101' })
  await nora.next('event_call_finished')
  const { new: messages } = await listing()
  expect(messages.at(-1)).toMatchObject({ callerid: 'Tomasz Wiśniewski <102>', duration: 5 })
  expect(levelOf(samplesOf((await fetchFile('new', 'msg0004')).file))).toBeGreaterThan(0.02)
})
