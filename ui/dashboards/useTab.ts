// What a dashboard has to know of its place: whether it shows, and the time while it does.
import { createSharedComposable } from '@vueuse/core'
import { computed, inject, readonly, ref, watchEffect, type Ref } from 'vue'
import { useCurrentTime } from '#ui/foundation/time/useCurrentTime.ts'
import { activeTabKey } from '#ui/tables/tabKeys.ts'

/** Ticks once for all dashboards of the page. */
const usePageTime = createSharedComposable(useCurrentTime)

/** @param tabIndex its place in the tab strip; a window of its own has none, and always shows it */
export function useTab(tabIndex?: number): {
  isShown: Readonly<Ref<boolean>>
  /** In seconds since the epoch. It stands still while the dashboard is hidden, since all tabs stay mounted. */
  now: Readonly<Ref<number>>
} {
  const activeTab = inject(activeTabKey, undefined)
  const isShown = computed(() => !activeTab || activeTab.value === tabIndex)
  const pageTime = usePageTime()
  const now = ref(pageTime.value)
  watchEffect(() => {
    if (isShown.value) now.value = pageTime.value
  })
  return { isShown, now: readonly(now) }
}
