// Whether a page's row of section tabs has room for its labels, or shows icons only.
import { useEventListener, useMutationObserver, useResizeObserver } from '@vueuse/core'
import { computed, onMounted, ref, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { rightSidebarWidth } from '#ui/widgets/layout/rightSidebarWidth.ts'

const NAV_BAR_WIDTH = 90
const COLLAPSED_LEFT_TOGGLE_WIDTH = 40
/**
 * The spare width at which the labels go, and the one at which they come back. They differ, so that the row doesn't
 * flicker at the threshold.
 */
const ENTER_BUFFER = 40
const EXIT_BUFFER = 60

function readCssPx(name: string, fallback: number): number {
  const value = getComputedStyle(document.documentElement).getPropertyValue(name).trim()
  return value ? Number.parseFloat(value) : fallback
}

function naturalWidthOf(row: HTMLElement): number {
  const gap = Number.parseFloat(getComputedStyle(row).columnGap) || 0
  return [...row.children].reduce((sum, tab) => sum + tab.getBoundingClientRect().width + gap, -gap)
}

export function useNavIconMode(
  row: MaybeRefOrGetter<HTMLElement | null | undefined>,
  findLeftSidebar?: () => HTMLElement | null | undefined,
) {
  const iconsOnly = ref(false)
  const leftSidebar = shallowRef<HTMLElement | null>()
  let naturalWidth = 0

  function updateIconMode(): void {
    const tabs = toValue(row)
    if (!tabs) return
    leftSidebar.value = findLeftSidebar?.()
    const left = leftSidebar.value?.clientWidth || COLLAPSED_LEFT_TOGGLE_WIDTH
    const right = readCssPx('--right-sidebar-width', rightSidebarWidth.value)
    if (!iconsOnly.value) naturalWidth = naturalWidthOf(tabs)
    const spare = window.innerWidth - NAV_BAR_WIDTH - left - right - naturalWidth
    iconsOnly.value = spare < (iconsOnly.value ? EXIT_BUFFER : ENTER_BUFFER)
  }

  /** The element that is watched for the left sidebar, while that should be there and isn't. */
  const surroundings = computed(() => {
    const tabs = toValue(row)
    if (!findLeftSidebar || leftSidebar.value) return null
    return tabs?.closest<HTMLElement>('.main-layout') ?? tabs?.parentElement
  })

  onMounted(updateIconMode)
  useEventListener(window, 'resize', updateIconMode)
  useResizeObserver(leftSidebar, updateIconMode)
  watch(rightSidebarWidth, updateIconMode)
  useMutationObserver(surroundings, () => (leftSidebar.value = findLeftSidebar?.()), {
    childList: true,
    subtree: true,
  })
  return { iconsOnly, updateIconMode }
}
