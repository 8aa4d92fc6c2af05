// A guest's way into a meeting and through its room, as far as it goes without media.
import { once } from 'node:events'
import type { IncomingMessage } from 'node:http'
import { get } from 'node:https'
import { json } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { JOIN_SERVICE_PATH, ROOM_CLOSED_FOR_GOOD, RoomMethod } from '#ui/meetings/media.wire.ts'
import type { OngoingMeetingData } from '#ui/meetings/meetings.wire.ts'
import { ROOM_PROTOCOL } from '#ui/meetings/room.wire.ts'
import { startSandbox } from '#sandbox/index.ts'
import { TestClient } from '#sandbox/testClient.ts'
import type { Sandbox } from '#sandbox/types.ts'

let sandbox: Sandbox
beforeEach(async () => {
  sandbox = await startSandbox()
})
afterEach(() => sandbox.close())

async function join(number: string, email: string): Promise<{ status?: number; data?: OngoingMeetingData }> {
  const path = `${JOIN_SERVICE_PATH}${number}/${encodeURIComponent(email)}?r=1`
  const request = get(`https://localhost:${sandbox.port}${path}`, { ca: sandbox.certificate })
  const [response] = (await once(request, 'response')) as [IncomingMessage]
  const status = response.statusCode!
  if (status !== 200 && status !== 412) {
    response.resume()
    return { status }
  }
  return { status, data: (await json(response)) as OngoingMeetingData }
}

interface Notice {
  method: string
  [field: string]: unknown
}

/** Opens a client's socket to a room, and gives what it is answered and what it is told. */
async function enter({ vc_ws_url, id, uuid }: Pick<OngoingMeetingData, 'vc_ws_url' | 'id' | 'uuid'>) {
  const socket = new WebSocket(`${vc_ws_url}?&roomId=${id}&peerName=${uuid}`, ROOM_PROTOCOL, {
    ca: sandbox.certificate,
  })
  const told: Notice[] = []
  const answers = new Map<number, (data: unknown) => void>()
  socket.on('message', (text: Buffer) => {
    const frame = JSON.parse(text.toString()) as { request?: true; id: number; data: Notice }
    if (frame.request) told.push(frame.data)
    else answers.get(frame.id)?.(frame.data)
  })
  const closed = once(socket, 'close') as Promise<[number]>
  await once(socket, 'open')
  let asked = 0
  const ask = (method: keyof typeof RoomMethod, data: object) =>
    new Promise((resolve) => {
      answers.set(++asked, resolve)
      socket.send(JSON.stringify({ request: true, id: asked, method: RoomMethod[method], data }))
    })
  return { told, closed, ask }
}

test('a guest waits for the organizer, and never gets the identity of somebody who was asked', async () => {
  const { meetings } = sandbox.control
  const meeting = meetings.schedule({ host: 'tomasz@larkfield.test', guests: ['nora@larkfield.test'] })
  expect([await join('1', 'nora@larkfield.test'), await join(meeting.number, 'stranger@x.example')]).toEqual([
    { status: 404 },
    { status: 403 },
  ])
  const { name, description, utc_date_time } = meeting
  const waiting = { status: 412, data: { name, description, utc_date_time } }
  expect(await join(meeting.number, 'nora@larkfield.test')).toEqual(waiting)

  meetings.start(meeting)
  const known = meeting.participants.map(({ uuid }) => uuid)
  const first = await join(meeting.number, 'nora@larkfield.test')
  const second = await join(meeting.number, 'nora@larkfield.test')
  expect(first.data).toMatchObject({ is_external: true, host_uuid: known[0] })
  expect(new Set([...known, first.data?.uuid, second.data?.uuid]).size).toBe(4)
  expect(meetings.attendees(meeting).get(first.data!.uuid)?.record.role).toBe(10)
})

test('a room tells who is there, who talks and when the meeting ends, and knows only those who were let in', async () => {
  const { meetings } = sandbox.control
  const meeting = meetings.schedule({ host: 'tomasz@larkfield.test', is_public: 1 })
  meetings.start(meeting)
  const [tomasz] = meetings.people(meeting, 1)
  const { data } = await join(meeting.number, 'guest@x.example')
  const stranger = await enter({ ...data!, uuid: 'nobody' })
  expect((await stranger.closed)[0]).toBe(ROOM_CLOSED_FOR_GOOD)

  const request = { method: 'join', peerName: data!.uuid, appData: { displayName: 'Oliver' } }
  const elsewhere = await enter(data!)
  await elsewhere.ask('REQUEST', request)
  const guest = await enter(data!)
  const peers = await guest.ask('REQUEST', request)
  expect((await elsewhere.closed)[0]).toBe(ROOM_CLOSED_FOR_GOOD)
  expect(peers).toMatchObject({
    peers: [
      { name: `meeting-${meeting.number}`, consumers: [] },
      { name: tomasz!.uuid, appData: { displayName: 'Tomasz Wiśniewski' }, consumers: [{ kind: 'video' }] },
    ],
  })
  tomasz!.speak()
  tomasz!.camera(false)
  await guest.ask('NOTIFICATION', { method: 'updateAudioStatus', mute: false })
  meetings.end(meeting)
  expect((await guest.closed)[0]).toBe(ROOM_CLOSED_FOR_GOOD)
  expect(guest.told).toMatchObject([
    { method: 'updateParticipant', uuid: tomasz!.uuid, role: 20 },
    { method: 'recordersList', recorders: [] },
    { method: 'peerAudioStatus', peerName: tomasz!.uuid, status: { talking: true, mute: false } },
    { method: 'consumerClosed', peerName: tomasz!.uuid },
    { method: 'peerAudioStatus', peerName: data!.uuid, status: { mute: false } },
    { method: 'closed', appData: { reason: 'end_meeting' } },
  ])
})

test('nobody who has a client is played as well, or the room would close on them', async () => {
  const email = 'nora@larkfield.test'
  await TestClient.signIn(sandbox, email)
  const { meetings } = sandbox.control
  const meeting = meetings.schedule({ host: email })
  meetings.start(meeting)
  meetings.people(meeting, 1)
  expect([...meetings.attendees(meeting).values()].map(({ person }) => person?.email)).not.toContain(email)
})
