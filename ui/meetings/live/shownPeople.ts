// Whose pictures a layout shows, and in which order.
import { computed, watch, type ComputedRef } from 'vue'
import {
  useParticipantsStore,
  type MeetingParticipant,
} from '#ui/meetings/engine/session/participantsStore.ts'
import { useScreensStore } from '#ui/meetings/engine/session/screensStore.ts'
import { engine } from '#ui/state/engines/engines.ts'

/** Gives the others in the order in which they have talked, after whoever shares a screen. */
export function useOthers(): ComputedRef<MeetingParticipant[]> {
  const participants = useParticipantsStore()
  const screens = useScreensStore()
  return computed(() => {
    const { speakers } = participants
    const presenter = speakers.find(({ uuid }) => uuid === screens.presenterUuid)
    return presenter ? [presenter, ...speakers.filter((one) => one !== presenter)] : speakers
  })
}

/** Tells the store who is in view. Only their pictures are received, and a recording shows them in this order. */
export function useShown(people: () => readonly (MeetingParticipant | undefined)[]): void {
  const uuids = () => people().flatMap((person) => person?.uuid ?? [])
  watch(
    () => uuids().join(' '),
    () => engine('meetingSession').show(uuids()),
    { immediate: true },
  )
}
