// The SIP server of the meetings: everybody in one calls its conference.
import { MEETING_SIP_PREFIX } from '#ui/meetings/media.wire.ts'
import { MeetingPath } from '#sandbox/meetings/paths.ts'
import type { RunningMeeting } from '#sandbox/meetings/running.ts'
import { MeetingSound } from '#sandbox/meetings/sound.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import type { Line } from '#sandbox/server/line.ts'
import type { SipConnection } from '#sandbox/telephony/sip/connection.ts'
import { userIn, type SipMessage } from '#sandbox/telephony/sip/message.ts'
import { serveSip } from '#sandbox/telephony/sip/serving.ts'
import { Softphone } from '#sandbox/telephony/sip/softphone.ts'
import type { Service } from '#sandbox/services/service.ts'

const idIn = (user: string) =>
  user.startsWith(MEETING_SIP_PREFIX) ? user.slice(MEETING_SIP_PREFIX.length) : ''

export function meetingSound(pbx: Pbx): Service {
  const { meetings, exchange, company } = pbx
  const sounds = new WeakMap<RunningMeeting, MeetingSound>()

  function soundOf(running: RunningMeeting): MeetingSound {
    const sound = sounds.get(running) ?? new MeetingSound(exchange, running)
    sounds.set(running, sound)
    return sound
  }

  function takeCall(connection: SipConnection, invite: SipMessage): void {
    const meeting = meetings.byNumber(idIn(userIn(invite.uri)))
    const running = meeting && meetings.running(meeting.id)
    const find = (user: string) => running?.find(idIn(user), company.everybody)
    if (!running) {
      connection.respond(invite, 404)
      return
    }
    const user = connection.authenticate(invite, (name) => find(name)?.password)
    const attendee = user === undefined ? undefined : find(user)
    if (!attendee) return
    connection.line.user = attendee.record.email
    Softphone.takeCall(connection, invite, (phone) => soundOf(running).join(attendee, phone))
  }

  return {
    sockets: {
      [MeetingPath.SIP](line: Line) {
        const connection = serveSip(pbx, line, {
          take(request) {
            if (request.method === 'INVITE') takeCall(connection, request)
            else connection.respond(request, 405)
          },
        })
      },
    },
  }
}
