// The state of the page's one tooltip: whether it is wanted, at which element and with which text.
import type { Placement } from '@floating-ui/vue'
import { onUnmounted, ref, shallowRef } from 'vue'

const shouldTooltipShow = ref(false)
const tooltipContent = ref('')
const tooltipTrigger = shallowRef<Element | null>(null)
const tooltipPlacement = ref<Placement>('top')

interface Wanted {
  trigger: Element
  content?: string
  placement?: Placement
}

function showTooltip({ trigger, content = '', placement = 'top' }: Wanted): void {
  tooltipTrigger.value = trigger
  tooltipContent.value = content
  tooltipPlacement.value = placement
  shouldTooltipShow.value = true
}

function hideTooltip(): void {
  shouldTooltipShow.value = false
  tooltipTrigger.value = null
}

export function useOneTooltip() {
  return { shouldTooltipShow, tooltipContent, tooltipTrigger, tooltipPlacement, showTooltip, hideTooltip }
}

let isShownBySomeone = false

/** For the component that shows the tooltip: there may be only one. */
export function claimTooltip(): void {
  if (isShownBySomeone)
    throw new Error('OneTooltip can only be used once per application. Remove duplicate instances.')
  isShownBySomeone = true
  onUnmounted(() => {
    isShownBySomeone = false
  })
}
