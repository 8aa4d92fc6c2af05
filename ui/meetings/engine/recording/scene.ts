// What a recording shows, and where: the meeting as the user sees it, in a picture of its own size.
import { t, tLabel } from '#ui/foundation/internationalisation.ts'
import { gridShape } from '#ui/meetings/engine/gridShape.ts'
import { useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import {
  useParticipantsStore,
  type MeetingParticipant,
} from '#ui/meetings/engine/session/participantsStore.ts'
import { useScreensStore } from '#ui/meetings/engine/session/screensStore.ts'
import { useVideoRoomStore } from '#ui/meetings/engine/session/videoRoomStore.ts'
import { pinia } from '#ui/state/pinia.ts'
import { store } from '#ui/state/store.ts'

export const RECORDING = { width: 1920, height: 1080 }

export interface Box {
  x: number
  y: number
  width: number
  height: number
}

/** One place in the recording's picture, for a person or a shared screen. */
export interface Cell {
  /** The person's name, whose initials show where there is no film. */
  name: string
  /** The text on the picture; empty for none. */
  label: string
  film: MediaStream | null
  /** The place that the film may take. It fills as much of it as its shape allows. */
  box: Box
  /**
   * The initials on the card that shows without a film: the size of their letters, and the radius of the disc behind them.
   */
  initials: { size: number; radius: number }
  /** How far the label is below the film's top. Without it, the label is at the film's lower edge. */
  labelBelowTop?: number
  isStretched?: boolean
}

const STRIP = { top: 30, width: 200, height: 110, gap: 5, most: 4 }
const MAIN = { top: 145, height: RECORDING.height - 200, labelBelowTop: 850 }
const GRID = { part: 0.8, inset: 10, most: 12 }

const ownSide = useOwnSideStore(pinia)
const participants = useParticipantsStore(pinia)
const screens = useScreensStore(pinia)
const videoRoom = useVideoRoomStore(pinia)

/** Gives a camera's picture while it is received. After that it stands still, and the recording would go on showing it. */
const receivedFilm = ({ uuid, video }: MeetingParticipant) =>
  ownSide.incomingVideoEnabled && videoRoom.shown.includes(uuid) ? video : null

const personOf = (one: MeetingParticipant) => {
  const isOwn = one === participants.own
  return {
    name: one.displayName,
    label: isOwn ? t('meeting.me') : one.displayName,
    film: isOwn ? ownSide.ownVideo : receivedFilm(one),
  }
}

/** Gives the others, first those in view in the order of the screen, since only their films are received. */
function othersInOrder(): MeetingParticipant[] {
  const { speakers } = participants
  const shown = videoRoom.shown.flatMap((uuid) => speakers.find((one) => one.uuid === uuid) ?? [])
  return [...new Set([...shown, ...speakers])]
}

export function currentScene(): Cell[] {
  const { own } = participants
  const people = [...(own ? [own] : []), ...othersInOrder()]
  if (store.state.meeting.meetingLayout === 'grid' && !screens.isScreenShared) return gridOf(people)
  if (!screens.isScreenShared) return [...stripOf(people), mainCell()]
  return ownSide.hideCarouselOnScreenShare ? [mainCell()] : [...stripOf(people), mainCell()]
}

function stripOf(people: readonly MeetingParticipant[]): Cell[] {
  const { top, width, height, gap, most } = STRIP
  const shown = people.slice(0, most)
  const left = (RECORDING.width - shown.length * (width + gap) + gap) / 2
  return shown.map((one, at) => ({
    ...personOf(one),
    box: { x: left + at * (width + gap), y: top, width, height },
    initials: { size: 20, radius: 30 },
    isStretched: true,
  }))
}

function mainCell(): Cell {
  const { received, ownShare, isOwnSharePaused, isScreenShared } = screens
  const speaker =
    participants.getParticipantById(ownSide.pinnedParticipant) ?? participants.speakers[0] ?? participants.own
  const isWhole = isScreenShared && ownSide.hideCarouselOnScreenShare
  const name = speaker?.displayName ?? ''
  const common = {
    name,
    box: isWhole
      ? { x: 0, y: 0, ...RECORDING }
      : { x: 0, y: MAIN.top, width: RECORDING.width, height: MAIN.height },
    initials: { size: 30, radius: 60 },
    labelBelowTop: MAIN.labelBelowTop,
  }
  if (isScreenShared) {
    const { speakers, own } = participants
    const talking = [...speakers, own].find((one) => one?.audioStatus.talking)
    const label = talking ? `${tLabel('meeting.speaking')} ${talking.displayName}` : ''
    // What the user does on a paused screen is for nobody else, whoever sees the recording.
    return { ...common, label, film: received ?? (isOwnSharePaused ? null : ownShare) }
  }
  return { ...common, label: name, film: speaker ? personOf(speaker).film : null }
}

function gridOf(people: readonly MeetingParticipant[]): Cell[] {
  const shown = people.slice(0, GRID.most)
  const { rows, columns } = gridShape(shown.length)
  const width = (GRID.part * RECORDING.width) / columns
  const height = (GRID.part * RECORDING.height) / rows
  const left = (RECORDING.width - columns * width) / 2
  const top = (RECORDING.height - rows * height) / 2
  return shown.map((one, at) => ({
    ...personOf(one),
    box: {
      x: left + (at % columns) * width + GRID.inset / 2,
      y: top + Math.floor(at / columns) * height + GRID.inset / 2,
      width: width - GRID.inset,
      height: height - GRID.inset,
    },
    initials: { size: 20, radius: 80 },
  }))
}
