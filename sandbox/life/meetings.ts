// What happens in meetings by itself: those whom the sandbox plays talk in turns and answer, and whoever is called
// comes.
import { RaiseHandHeaderName as HAND, LowerHandHeaderName as LOWERED } from '#ui/meetings/media.wire.ts'
import type { Attendee, ChatLine, RunningMeeting } from '#sandbox/meetings/running.ts'
import { fillRound, ROUND_NUMBER, standingMeetings } from '#sandbox/meetings/standingMeetings.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import type { Service } from '#sandbox/services/service.ts'

const TURN_MS = 4000
const WAY_MS = 5000
const THINKING_MS = 1000
/** A standing meeting comes again so long after its end. */
const PAUSE_MS = 3000

const answers = ['Good point.', 'Let’s try that.', 'I’ll note it down.', 'Agreed!', 'Who takes care of it?']

const played = ({ attendees }: RunningMeeting) => [...attendees.values()].filter(({ acting }) => acting)

export function meetingLife(pbx: Pbx): Service {
  const { meetings } = pbx
  const open = new Set<RunningMeeting>()
  const later = (ms: number, act: () => void) => setTimeout(act, ms).unref()

  meetings.on('opened', (running) => {
    open.add(running)
    running.on('written', (line) => {
      const from = running.attendees.get(line.from)
      if (from && !from.acting && line.body) later(THINKING_MS, () => answer(pbx, running, from, line))
    })
    running.on('screenEvent', ({ to, from, data }) => {
      const presenter = running.attendees.get(to)
      if (data.type === 'request_control' && presenter?.acting)
        later(THINKING_MS, () => giveControl(pbx, running, presenter, from))
    })
    running.on('ended', () => {
      open.delete(running)
      const renew = standingMeetings.get(running.meeting.number)
      if (renew) later(PAUSE_MS, () => renew(pbx))
    })
  })
  meetings.on('called', (running, called) =>
    later(WAY_MS, () => {
      if (!open.has(running)) return
      for (const person of called)
        if (meetings.links.of(person).length === 0) running.act(meetings.admit(running, person))
    }),
  )
  setInterval(() => {
    for (const running of open) {
      if (running.visits.size === 0) continue
      if (running.meeting.number === ROUND_NUMBER) fillRound(pbx, running)
      passTheWord(running)
    }
  }, TURN_MS).unref()

  for (const renew of standingMeetings.values()) renew(pbx)
  return {}
}

function giveControl({ meetings }: Pbx, running: RunningMeeting, presenter: Attendee, to: string): void {
  const room = meetings.roomOf(running, 'screen')
  const from = presenter.uuid
  room.pass({ to, from, data: { type: 'grant_control' } })
  room.pass({ to, from, data: { type: 'shareClipboard', enabled: true } })
}

/** Lets the next person talk. */
function passTheWord(running: RunningMeeting): void {
  const people = played(running).filter(({ audio }) => audio.audio && !audio.mute)
  const speaker = people.findIndex(({ audio }) => audio.talking)
  const next = people[(speaker + 1) % people.length]
  if (next === people[speaker]) return
  if (people[speaker]) running.setAudio(people[speaker], { talking: false })
  if (next) running.setAudio(next, { talking: true })
}

function answer(pbx: Pbx, running: RunningMeeting, asking: Attendee, { body = '' }: ChatLine): void {
  const { meetings } = pbx
  const { meeting, lines } = running
  const [first] = played(running)
  const host = played(running).find(({ person }) => person?.extension === meeting.host_extension) ?? first
  if (!host) return
  switch (body.trim().toLowerCase()) {
    case 'share':
      running.act(host, { sharesScreen: !host.acting?.sharesScreen })
      return
    case 'control': {
      const room = meetings.roomOf(running, 'screen')
      if (room.controllerOf(host.uuid))
        room.pass({ to: asking.uuid, from: host.uuid, data: { type: 'remove_control' } })
      else giveControl(pbx, running, host, asking.uuid)
      return
    }
    case 'hand': {
      const isUp = lines.findLast(({ from, header }) => from === host.uuid && header?.name === HAND)
      running.write(host, { header: { name: HAND, value: isUp?.header?.value === HAND ? LOWERED : HAND } })
      return
    }
    case 'mute me':
      running.setAudio(asking, { mute: true, talking: false, muted_by: host.uuid })
      return
    case 'end':
      meetings.end(meeting)
      return
    default:
      running.write(host, { body: answers[lines.length % answers.length] ?? '' })
  }
}
