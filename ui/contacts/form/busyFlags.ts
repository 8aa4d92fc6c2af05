// What is being done with contacts: one flag for each kind of work, whoever in the page does it and whoever shows it.
import { computed, reactive } from 'vue'

/** How many there are of each: the first to end must not tell that all have. */
const running = reactive({ creating: 0, updating: 0, linking: 0, unlinking: 0, fetchingDetails: 0 })

export const isCreating = computed(() => running.creating > 0)
export const isUpdating = computed(() => running.updating > 0)
export const isLinking = computed(() => running.linking > 0)
export const isUnlinking = computed(() => running.unlinking > 0)
export const isFetchingContactDetails = computed(() => running.fetchingDetails > 0)

/** Raises the flag until the request has ended, well or not. */
export async function during<Result>(work: keyof typeof running, request: Promise<Result>): Promise<Result> {
  running[work]++
  try {
    return await request
  } finally {
    running[work]--
  }
}
