// Whether the pointer is over something, or was a moment ago.
import { ref } from 'vue'

const DEFAULT_HOVER_DELAY = 200

export function createHoverHandler(delay = DEFAULT_HOVER_DELAY) {
  const hover = ref(false)
  let leaving: ReturnType<typeof setTimeout> | undefined

  function set(isOver: boolean): void {
    clearTimeout(leaving)
    hover.value = isOver
  }

  function onLeave(): void {
    clearTimeout(leaving)
    leaving = setTimeout(set, delay, false)
  }

  return { hover, onEnter: () => set(true), onLeave, cleanup: () => set(false) }
}
