// What organizers may do to people in a meeting, as those people and the meeting server's clients hear of it.
import { afterEach, beforeEach, expect, test } from 'vitest'
import { MEETING_SERVER_PATH } from '#ui/meetings/meetings.wire.ts'
import { startSandbox } from '#sandbox/index.ts'
import { TestClient } from '#sandbox/testClient.ts'
import type { Sandbox } from '#sandbox/types.ts'

let sandbox: Sandbox
beforeEach(async () => {
  sandbox = await startSandbox()
})
afterEach(() => sandbox.close())

async function signIn(mailbox: string) {
  const email = `${mailbox}@larkfield.test`
  const client = await TestClient.connect(sandbox, MEETING_SERVER_PATH)
  await client.login({ email }, { email, password: 'larkfield' })
  const join = async (number: string) => (await client.ask({ action: 'joinByNumber', number })).payload
  return { client, join }
}

test('a colleague comes back as the same participant, and only organizers mute, silence and remove people', async () => {
  const { meetings } = sandbox.control
  const guests = ['nora@larkfield.test', 'amara@larkfield.test']
  const meeting = meetings.schedule({ host: 'tomasz@larkfield.test', guests })
  const { id, number } = meeting
  const [nora, tomasz] = [await signIn('nora'), await signIn('tomasz')]
  expect(await nora.join(number)).toMatchObject({ status: 412 })
  const organizer = (await tomasz.join(number)) as { uuid: string; host_uuid: string; join_link: string }
  expect(new URL(organizer.join_link).port).toBe(String(sandbox.port))
  expect(organizer.host_uuid).toBe(organizer.uuid)
  const [first, second] = [await nora.join(number), await nora.join(number)]
  expect(second).toEqual(first)

  const [amara] = meetings.people(meeting, 1)
  const people = meetings.attendees(meeting)
  const payload = { participants: [amara!.uuid] }
  const settle = ({ client }: typeof nora) => client.ask({ action: 'listParticipant', id })
  nora.client.send({ action: 'mute', id, payload })
  await settle(nora)
  expect(people.get(amara!.uuid)?.audio).toEqual({ audio: true, mute: false, talking: false })
  tomasz.client.send({ action: 'mute', id, payload })
  await settle(tomasz)
  amara!.hush()
  expect(people.get(amara!.uuid)?.audio).toMatchObject({ mute: true, muted_by: organizer.uuid })
  tomasz.client.send({ action: 'kick', id, payload })
  await settle(tomasz)
  expect(people.get(amara!.uuid)?.audio).toEqual({ audio: false, mute: true, talking: false })

  // Everybody may ask others to come, but not to lead.
  const invite = async (role: number) =>
    nora.client.ask({ action: 'addParticipantMulti', id, payload: [{ extension: '104', role }] })
  expect((await invite(15)).payload).toMatchObject({ status: 403 })
  expect((await invite(10)).payload).toMatchObject([{ extension: '104', role: 10 }])

  await tomasz.client.ask({ action: 'deleteParticipant', id, payload: { uuid: amara!.uuid } })
  expect(await nora.client.next('deleteParticipantEvent')).toMatchObject({ id, extension: '103' })
  expect([people.has(amara!.uuid), meeting.participants.length]).toEqual([false, 3])
})
