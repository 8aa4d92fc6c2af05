// Somebody in a meeting whom a test plays.
import {
  LowerHandHeaderName as LOWERED,
  RaiseHandHeaderName as HAND,
  ReactionHeaderName,
  type ScreenEvent,
} from '#ui/meetings/media.wire.ts'
import type { MeetingRoom } from '#sandbox/meetings/rooms/meetingRoom.ts'
import type { Attendee, RunningMeeting } from '#sandbox/meetings/running.ts'

export class PlayedPerson {
  readonly uuid: string
  readonly name: string
  readonly #running: RunningMeeting
  readonly #screens: MeetingRoom
  readonly #attendee: Attendee

  constructor(running: RunningMeeting, screens: MeetingRoom, attendee: Attendee) {
    this.uuid = attendee.uuid
    this.name = attendee.record.name ?? ''
    this.#running = running
    this.#screens = screens
    this.#attendee = attendee
    running.act(attendee)
  }

  speak(): void {
    this.#running.setAudio(this.#attendee, { mute: false, talking: true })
  }

  hush(): void {
    this.#running.setAudio(this.#attendee, { talking: false })
  }

  mute(isMuted: boolean): void {
    this.#running.setAudio(this.#attendee, { mute: isMuted, ...(isMuted && { talking: false }) })
  }

  camera(isOn: boolean): void {
    this.#running.act(this.#attendee, { hasCamera: isOn })
  }

  share(isOn: boolean): void {
    this.#running.act(this.#attendee, { sharesScreen: isOn })
  }

  write(body: string): void {
    this.#running.write(this.#attendee, { body })
  }

  react(name: string): void {
    this.#running.write(this.#attendee, { header: { name: ReactionHeaderName, value: name } })
  }

  raise(isUp: boolean): void {
    this.#running.write(this.#attendee, { header: { name: HAND, value: isUp ? HAND : LOWERED } })
  }

  /** Sends something beside the shared screen, such as control over it, whether anybody has asked for it or not. */
  tell(uuid: string, data: ScreenEvent): void {
    this.#screens.pass({ to: uuid, from: this.uuid, data })
  }

  leave(): void {
    this.#running.leave(this.#attendee)
  }
}
