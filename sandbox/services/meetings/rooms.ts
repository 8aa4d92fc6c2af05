// The WebSockets of the rooms for cameras and for shared screens.
import { z } from 'zod'
import { ROOM_CLOSED_FOR_GOOD, RoomMethod } from '#ui/meetings/media.wire.ts'
import type { RoomResponseFrame } from '#ui/meetings/room.wire.ts'
import { RoomClient } from '../../meetings/rooms/client.ts'
import { MeetingRoom, type RoomKind } from '../../meetings/rooms/meetingRoom.ts'
import type { Attendee, RunningMeeting } from '../../meetings/running.ts'
import type { Pbx } from '../../pbx.ts'
import type { Line } from '../../server/line.ts'
import type { Service } from '../service.ts'
import { MeetingPath } from './paths.ts'

const frameSchema = z.object({
  request: z.literal(true),
  id: z.number(),
  method: z.enum(RoomMethod),
  data: z.looseObject({ method: z.string().max(100) }),
})
const joinSchema = z.object({ appData: z.object({ displayName: z.string().max(1000) }) })
const audioSchema = z.object({ mute: z.boolean() })

export function meetingRooms(pbx: Pbx): Service {
  const rooms = {
    webcam: new WeakMap<RunningMeeting, MeetingRoom>(),
    screen: new WeakMap<RunningMeeting, MeetingRoom>(),
  }

  function roomOf(running: RunningMeeting, kind: RoomKind): MeetingRoom {
    let room = rooms[kind].get(running)
    if (!room) rooms[kind].set(running, (room = new MeetingRoom(running, kind)))
    return room
  }

  const serve =
    (kind: RoomKind) =>
    (line: Line, { searchParams }: URL): void => {
      const running = pbx.meetings.running(searchParams.get('roomId') ?? '')
      const attendee = running?.find(searchParams.get('peerName') ?? '', pbx.company.everybody)
      if (running && attendee) seat(pbx, line, roomOf(running, kind), attendee)
      else line.close(ROOM_CLOSED_FOR_GOOD)
    }

  return { sockets: { [MeetingPath.ROOM]: serve('webcam'), [MeetingPath.SCREENS]: serve('screen') } }
}

/** Serves one client for as long as its link lasts. */
function seat(pbx: Pbx, line: Line, room: MeetingRoom, attendee: Attendee): void {
  const { running } = room
  line.user = attendee.record.email
  let said = 0
  let displayName = attendee.record.name ?? ''
  const say = (frame: object, name: string) => line.send(JSON.stringify(frame), name)
  const client = new RoomClient(room, pbx.meetings.network, {
    name: attendee.uuid,
    describe: () => ({ displayName, ...attendee.audio }),
    notify: (method, data) =>
      say(
        {
          request: true,
          id: ++said,
          method: RoomMethod.NOTIFICATION,
          data: { method, target: 'peer', notification: true, ...data },
        },
        method,
      ),
    close: (code) => line.close(code),
  })

  const orders: typeof client.orders = {
    ...client.orders,
    updateAudioStatus: (data) => running.setAudio(attendee, { mute: audioSchema.parse(data).mute }),
  }
  const requests: typeof client.requests = {
    ...client.requests,
    join: (data) => {
      ;({ displayName } = joinSchema.parse(data).appData)
      // Of a guest nobody has known more than an e-mail address.
      attendee.record.name ||= displayName
      return client.requests.join?.(data)
    },
  }

  async function take(text: string): Promise<void> {
    const frame = frameSchema.safeParse(JSON.parse(text)).data
    // The others answer what the room has told.
    if (!frame) return
    const { id, method, data } = frame
    const table = method === RoomMethod.REQUEST ? requests : orders
    const response = await Promise.resolve(data)
      .then((given) => table[data.method]?.(given))
      .then(
        (result): RoomResponseFrame => ({ response: true, id, ok: true, data: result ?? {} }),
        (error: unknown): RoomResponseFrame => ({
          response: true,
          id,
          ok: false,
          errorCode: 500,
          errorReason: String(error),
        }),
      )
    say(response, data.method)
  }

  running.visits.add(client)
  line.onText((text) => {
    take(text).catch((error: unknown) => pbx.log(`Meeting room: ${String(error)}`))
  })
  line.onClose(() => {
    running.visits.delete(client)
    client.leave()
  })
}
