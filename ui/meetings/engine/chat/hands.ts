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
  /** Whose hand it is about. */
  uuid: string
  isUp: boolean
  /** It stays so when the sender leads no more. */
  isValid: boolean
}

const ongoing = useOngoingMeetingStore(pinia)
const participants = useParticipantsStore(pinia)

/** Of this meeting, oldest first. */
let signs: HandSign[] = []

const leads = (uuid: string) =>
  (participants.getParticipantById(uuid)?.role ?? Role.REGULAR) >= Role.COORGANIZER

export function followHands(signal: AbortSignal): void {
  signs = []
  const stop = watch(
    () => [...participants.participants.keys()].filter(leads).join(),
    () => signs.forEach(judge),
  )
  signal.addEventListener('abort', stop)
}

/** @param value raises or lowers the sender's hand, or is the id of whoever is to lower theirs */
export function takeHandSign(from: string, value: string, isLive: boolean): void {
  const isUp = value === RaiseHandHeaderName
  const uuid = isUp || value === LowerHandHeaderName ? from : value
  const sign = { from, uuid, isUp, isValid: uuid === from }
  signs.push(sign)
  judge(sign)
  if (
    isUp &&
    isLive &&
    ongoing.hasFeature('raiseHand') &&
    store.state.preferences.meeting.soundNotificationRaiseHand
  )
    void new Audio(handSound).play().catch(() => {})
}

function judge(sign: HandSign): void {
  sign.isValid ||= leads(sign.from)
  const { uuid } = sign
  const last = signs.findLast((one) => one.uuid === uuid && one.isValid)
  if (last) participants.addOrUpdateParticipant({ uuid, raisedHand: last.isUp })
}
