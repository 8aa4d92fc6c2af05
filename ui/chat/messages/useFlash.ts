// Marks one message for a moment. A new mark ends the former.
import { useTimeoutFn } from '@vueuse/core'
import { ref } from 'vue'

export function useFlash(durationMs: number, delayMs = 0) {
  const id = ref<string>()
  const ending = useTimeoutFn(() => (id.value = undefined), durationMs + delayMs, { immediate: false })
  const beginning = useTimeoutFn((next: string) => (id.value = next), delayMs, { immediate: false })

  function flash(messageId: string): void {
    id.value = delayMs ? undefined : messageId
    if (delayMs) beginning.start(messageId)
    ending.start()
  }

  return { id, flash }
}
