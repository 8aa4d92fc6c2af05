// The chosen emergency address, and the floor and room that the user types for it. They are saved with every letter, so
// that they go out with the next emergency call, and wait through a lost link.
import { computed, reactive, watch } from 'vue'
import type { FloorAndRoom } from '#ui/state/preferences/phone.ts'
import { dispatch, store } from '#ui/state/store.ts'

export function useEmergencyLocation() {
  const typed = reactive<FloorAndRoom>({ floor: '', room: '' })

  const enter = (field: keyof FloorAndRoom, text: string): void =>
    void dispatch('preferences/saveEmergencyAddressFloorAndRoomOverrides', { ...typed, [field]: text })

  const addressId = computed<string | null>({
    get: () => store.state.preferences.phone.selectedEmergencyAddressId,
    set: (id) => void dispatch('preferences/saveEmergencyAddressChanges', id),
  })

  // The address also changes from elsewhere: when the PBX deletes it, and when the user signs out.
  watch(
    () => store.getters['preferences/getSelectedEmergencyAddressWithOverrides'],
    (chosen) => Object.assign(typed, chosen?.overrides ?? { floor: '', room: '' }),
    { immediate: true, flush: 'sync' },
  )

  return { addressId, typed, enter }
}
