// What is being done with contacts: one flag for each kind of work, whoever in the page does it and whoever shows it.
import { computed, ref } from 'vue'

/** How many there are of each: the first to end must not tell that all have. */
const none = () => ({ creating: 0, updating: 0, linking: 0, unlinking: 0, fetchingDetails: 0 })
const running = ref(none())

export const isCreating = computed(() => running.value.creating > 0)
export const isUpdating = computed(() => running.value.updating > 0)
export const isLinking = computed(() => running.value.linking > 0)
export const isUnlinking = computed(() => running.value.unlinking > 0)
export const isFetchingContactDetails = computed(() => running.value.fetchingDetails > 0)

/** Raises the flag until the request has ended, well or not. */
export async function during<Result>(
  work: keyof ReturnType<typeof none>,
  request: Promise<Result>,
): Promise<Result> {
  const counts = running.value
  counts[work]++
  try {
    return await request
  } finally {
    counts[work]--
  }
}

/** At sign-out: what still runs is none of the next user's business. */
export function lowerFlags(): void {
  running.value = none()
}
