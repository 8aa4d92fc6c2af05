// What is asked of a meeting that runs: organizers mute, silence and call people, and whoever records says so.
import { z } from 'zod'
import type { MeetingLink, Meetings, StoredMeeting } from '#sandbox/meetings/meetings.ts'
import type { Attendee, RunningMeeting } from '#sandbox/meetings/running.ts'

const uuids = z.array(z.string()).max(1000)
const chosen = z.object({ payload: z.object({ participants: uuids }) })
const spared = z.object({ payload: z.object({ exclude: uuids }) })
const recorder = z.object({ payload: z.object({ uuid: z.string() }) })
const missing = z.object({ participants: z.array(z.object({ extension: z.string().optional() })).max(1000) })

type Handler = (request: object, link: MeetingLink) => unknown

/**
 * @param find gives the meeting that a request is about
 * @param lead gives it only to organizers, and refuses everybody else
 */
export function moderation(
  server: Meetings,
  find: (request: object) => StoredMeeting,
  lead: (request: object, link: MeetingLink) => StoredMeeting,
): { answers: Record<string, Handler>; notices: Record<string, Handler> } {
  const attendeeOf = ({ attendees }: RunningMeeting, { person }: MeetingLink) =>
    [...attendees.values()].find((attendee) => attendee.person === person)

  /** Makes a handler for organizers, which does something to some of those who are in the meeting. */
  const toPeople =
    (
      choose: (request: object) => (attendee: Attendee) => boolean,
      act: (running: RunningMeeting, attendee: Attendee, by: string) => void,
    ): Handler =>
    (request, link) => {
      const running = server.running(lead(request, link).id)
      if (!running) return
      const by = attendeeOf(running, link)?.uuid ?? ''
      for (const attendee of [...running.attendees.values()].filter(choose(request)))
        act(running, attendee, by)
    }
  const named = (request: object) => {
    const { participants } = chosen.parse(request).payload
    return ({ uuid }: Attendee) => participants.includes(uuid)
  }
  const unnamed = (request: object) => {
    const { exclude } = spared.parse(request).payload
    return ({ uuid }: Attendee) => !exclude.includes(uuid)
  }
  const mute = (running: RunningMeeting, attendee: Attendee, muted_by: string) => {
    const { audio, mute: isMuted } = attendee.audio
    if (audio && !isMuted) running.setAudio(attendee, { mute: true, talking: false, muted_by })
  }

  return {
    answers: {
      startRecording(request, link) {
        const running = server.running(find(request).id)
        const attendee = running && attendeeOf(running, link)
        if (attendee) running.setRecording(attendee, true)
        return {}
      },
    },
    notices: {
      mute: toPeople(named, mute),
      muteAll: toPeople(unnamed, mute),
      kick: toPeople(named, (running, attendee) => running.unplug(attendee)),
      reinvite(request, link) {
        const { participants } = missing.parse(request)
        const running = server.running(find(request).id)
        if (running && attendeeOf(running, link))
          server.call(
            running.meeting,
            participants.flatMap(({ extension }) => extension ?? []),
          )
      },
      /** People can end only their own recording. */
      stopRecording(request, link) {
        const running = server.running(find(request).id)
        const attendee = running && attendeeOf(running, link)
        if (attendee?.uuid === recorder.parse(request).payload.uuid) running?.setRecording(attendee, false)
      },
      // Nothing is to be done: whoever accepts then joins the meeting.
      inviteAccepted: () => undefined,
    },
  }
}
