// Who has raised a hand. Organizers can lower anybody's, but who is an organizer may be known only later.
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
  /** Whether the sender may do this. Once valid, a sign stays valid when the sender is no organizer any longer. */
  isValid: boolean
}

const ongoing = useOngoingMeetingStore(pinia)
const participants = useParticipantsStore(pinia)

/**
 * By whose hand it is about, then by sender: each sender's last sign, oldest first. As only the last one is kept, nobody
 * can pile them up.
 */
const signs = new Map<string, Map<string, HandSign>>()
/** One player for all hands, or a hand that goes up and down would sound a hundred times at once. */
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
