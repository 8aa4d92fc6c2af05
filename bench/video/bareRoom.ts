// The least page that shows a meeting's pictures: what ours is compared with. It asks one thing after the other, and keeps
// nothing but the videos.
import { Device } from 'mediasoup-client'
import {
  capabilitiesForRoom,
  capabilitiesFromRoom,
  parametersFromRoom,
} from '#ui/meetings/engine/room/formats.ts'
import { JOIN_SERVICE_PATH, RoomMethod } from '#ui/meetings/media.wire.ts'
import type { OngoingMeetingData } from '#ui/meetings/meetings.wire.ts'
import { ROOM_PROTOCOL, type RoomRequests } from '#ui/meetings/room.wire.ts'

globalThis.showMeeting = async (number) => {
  const answer = await fetch(`${JOIN_SERVICE_PATH}${number}/bare@page.test?r=1`)
  const { vc_ws_url, id, uuid } = (await answer.json()) as OngoingMeetingData
  noteJoin()
  const socket = new WebSocket(`${vc_ws_url}?&roomId=${id}&peerName=${uuid}`, ROOM_PROTOCOL)
  await new Promise((resolve) => (socket.onopen = resolve))
  const answers = new Map<number, (data: never) => void>()
  socket.onmessage = ({ data }) => {
    const frame = JSON.parse(String(data)) as { id: number; response?: true; data: never }
    if (frame.response) answers.get(frame.id)?.(frame.data)
  }
  const ask = <Name extends keyof RoomRequests>(method: Name, data: RoomRequests[Name][0]) =>
    new Promise<RoomRequests[Name][1]>((resolve) => {
      answers.set(answers.size, resolve)
      const request = { request: true, id: answers.size - 1, method: RoomMethod.REQUEST }
      socket.send(JSON.stringify({ ...request, data: { method, ...data } }))
    })

  const device = await Device.factory()
  const { rtpCapabilities } = await ask('queryRoom', {})
  await device.load({ routerRtpCapabilities: capabilitiesFromRoom(rtpCapabilities) })
  const { peers } = await ask('join', {
    peerName: uuid,
    rtpCapabilities: capabilitiesForRoom(device.recvRtpCapabilities),
    spy: false,
    appData: { displayName: 'Bare' },
  })
  const transportId = 10_000_000
  const { iceCandidates, ...parameters } = await ask('createTransport', {
    id: transportId,
    direction: 'recv',
    options: { tcp: false },
  })
  const transport = device.createRecvTransport({
    id: String(transportId),
    ...parameters,
    dtlsParameters: parameters.dtlsParameters as never,
    iceCandidates: iceCandidates.map((candidate) => ({ ...candidate, address: candidate.ip })),
  })
  transport.on('connect', ({ dtlsParameters }, connected) => {
    const data = { method: 'updateTransport', id: transportId, dtlsParameters }
    socket.send(JSON.stringify({ request: true, id: -1, method: RoomMethod.NOTIFICATION, data }))
    connected()
  })
  const consumers = peers.flatMap((peer) => peer.consumers)
  await Promise.all(
    consumers.map(async (stream) => {
      const name = String(stream.id)
      const { track } = await transport.consume({
        id: name,
        producerId: name,
        kind: 'video',
        rtpParameters: parametersFromRoom(stream.rtpParameters, name),
      })
      await ask('enableConsumer', { id: stream.id, transportId, paused: false, preferredProfile: 'default' })
      const video = document.createElement('video')
      Object.assign(video, { muted: true, autoplay: true, srcObject: new MediaStream([track]) })
      document.body.append(video)
    }),
  )
}

declare global {
  var showMeeting: (number: string) => Promise<void>
  /** Notes that the answer to the request to join is there. */
  var noteJoin: () => void
}
