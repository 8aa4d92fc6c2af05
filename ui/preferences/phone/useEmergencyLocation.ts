// The chosen emergency address, and the floor and room that the user types for it. They are saved after a pause, and
// never with another address than the one they were typed for: help would go to the wrong room.
import { computed, onScopeDispose, reactive, watch } from 'vue'
import type { FloorAndRoom } from '#ui/state/preferences/phone.ts'
import { dispatch, store } from '#ui/state/store.ts'

const TYPING_PAUSE_MS = 500

export function useEmergencyLocation() {
  const typed = reactive<FloorAndRoom>({ floor: '', room: '' })
  let pause: ReturnType<typeof setTimeout> | undefined

  function endPause(): void {
    clearTimeout(pause)
    pause = undefined
  }

  function saveNow(): void {
    if (pause === undefined) return
    endPause()
    void dispatch('preferences/saveEmergencyAddressFloorAndRoomOverrides', { ...typed })
  }

  function enter(field: keyof FloorAndRoom, text: string): void {
    typed[field] = text
    endPause()
    pause = setTimeout(saveNow, TYPING_PAUSE_MS)
  }

  const addressId = computed<string | null>({
    get: () => store.state.preferences.phone.selectedEmergencyAddressId,
    set(id) {
      saveNow()
      void dispatch('preferences/saveEmergencyAddressChanges', id)
    },
  })

  // The address also changes from elsewhere: when the PBX deletes it, and when the user signs out.
  watch(
    () => store.getters['preferences/getSelectedEmergencyAddressWithOverrides'],
    (chosen) => {
      endPause()
      Object.assign(typed, chosen?.overrides ?? { floor: '', room: '' })
    },
    { immediate: true, flush: 'sync' },
  )
  onScopeDispose(saveNow)

  return { addressId, typed, enter, saveNow }
}
