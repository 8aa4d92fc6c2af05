// The current day, for labels like "Yesterday": the program stays open over night, and its user travels. It is a text
// with the day and the time zone.
import { createSharedComposable } from '@vueuse/core'
import { onScopeDispose, ref, watch } from 'vue'
import { timeZone } from '#ui/foundation/time/timeZone.ts'

/**
 * How long a look at the clock is good for. After a sleep, or once the clock is set, it may be another day long before
 * the midnight that was waited for.
 */
const LONGEST_WAIT_MS = 60_000

export const useToday = createSharedComposable(() => {
  const today = ref('')
  let timer: ReturnType<typeof setTimeout>
  function turn(): void {
    clearTimeout(timer)
    today.value = new Date(new Date().setHours(0, 0, 0, 0)).toString()
    timer = setTimeout(turn, Math.min(new Date().setHours(24, 0, 0, 0) - Date.now(), LONGEST_WAIT_MS))
  }
  watch(timeZone, turn, { immediate: true })
  onScopeDispose(() => clearTimeout(timer))
  return today
})
