// Whether the window is too low for a pane and its drawer, so that the drawer shrinks to its bar.
import { useWindowSize } from '@vueuse/core'
import { computed, type ComputedRef } from 'vue'

const ROOM_FOR_A_DRAWER = 768

export function useSmallScreen(): ComputedRef<boolean> {
  const { height } = useWindowSize()
  return computed(() => height.value < ROOM_FOR_A_DRAWER)
}
