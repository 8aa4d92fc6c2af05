// The day, for labels like "Yesterday": the program stays open over night.
import { createSharedComposable } from '@vueuse/core'
import { onScopeDispose, ref } from 'vue'

export const useToday = createSharedComposable(() => {
  const today = ref('')
  let timer: ReturnType<typeof setTimeout>
  function turn(): void {
    today.value = new Date().toDateString()
    timer = setTimeout(turn, new Date().setHours(24, 0, 0, 0) - Date.now())
  }
  turn()
  onScopeDispose(() => clearTimeout(timer))
  return today
})
