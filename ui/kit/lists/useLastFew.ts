// The last of the entries that a form has, where more are added. Somebody else's record may have thousands, which would take
// seconds to draw.
import { computed, ref } from 'vue'

export function useLastFew<Entry>(entries: () => readonly Entry[], step = 20) {
  const most = ref(step)
  return {
    /** Each with its place among all. */
    shown: computed(() =>
      entries()
        .map((entry, at) => ({ entry, at }))
        .slice(-most.value),
    ),
    hasMore: computed(() => entries().length > most.value),
    showMore: () => void (most.value += step),
  }
}
