// Who has raised a hand. Organizers can lower anybody's, but who they are may be known only after they did it.
import { watch } from 'vue'
import handSound from '#ui/assets/sounds/hand.wav'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'
import { LowerHandHeaderName, RaiseHandHeaderName } from '#ui/meetings/media.wire.ts'
import { MeetingParticipantRole as Role } from '#ui/meetings/meetings.wire.ts'
import { pinia } from '#ui/state/pinia.ts'
import { store } from '#ui/state/store.ts'

interface HandSign {
  from: string
  isUp: boolean
  /** It stays so when the sender leads no more. */
  isValid: boolean
}

const ongoing = useOngoingMeetingStore(pinia)
const participants = useParticipantsStore(pinia)

/** Of this meeting, by whose hand it is about: the last of each sender, oldest first. Nobody can pile them up. */
const signs = new Map<string, Map<string, HandSign>>()
/** One, or a hand that goes up and down would sound a hundred times at once. */
let sound: HTMLAudioElement | undefined

const leads = (uuid: string) =>
  (participants.getParticipantById(uuid)?.role ?? Role.REGULAR) >= Role.COORGANIZER

export function followHands(signal: AbortSignal): void {
  signs.clear()
  const stop = watch(
    () => [...participants.participants.keys()].filter(leads).join(),
    () => [...signs.keys()].forEach(judge),
  )
  signal.addEventListener('abort', stop)
}

/** @param value raises or lowers the sender's hand, or is the id of whoever is to lower theirs */
export function takeHandSign(from: string, value: string, isLive: boolean): void {
  const isUp = value === RaiseHandHeaderName
  const uuid = isUp || value === LowerHandHeaderName ? from : value
  const about = signs.get(uuid) ?? new Map<string, HandSign>()
  signs.set(uuid, about)
  about.delete(from)
  about.set(from, { from, isUp, isValid: uuid === from })
  judge(uuid)
  if (
    isUp &&
    isLive &&
    ongoing.hasFeature('raiseHand') &&
    store.state.preferences.meeting.soundNotificationRaiseHand
  ) {
    sound ??= new Audio(handSound)
    if (sound.paused) void sound.play().catch(() => {})
  }
}

function judge(uuid: string): void {
  const about = [...(signs.get(uuid)?.values() ?? [])]
  for (const sign of about) sign.isValid ||= leads(sign.from)
  const last = about.findLast(({ isValid }) => isValid)
  if (last && participants.getParticipantById(uuid)?.raisedHand !== last.isUp)
    participants.addOrUpdateParticipant({ uuid, raisedHand: last.isUp })
}
