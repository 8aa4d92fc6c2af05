// Where a menu or a list floats: beside its trigger, on the side that has room, within the window.
import {
  arrow,
  autoUpdate,
  flip,
  offset,
  shift,
  size,
  useFloating,
  type Placement,
  type Side,
} from '@floating-ui/vue'
import { computed, type CSSProperties, type MaybeRefOrGetter, type Ref, toValue } from 'vue'

/** The least room in pixels between what floats and the window's edge. */
const EDGE = 8
const ARROW = 8

export interface FloatingBoxOptions {
  open: Readonly<Ref<boolean>>
  placement: MaybeRefOrGetter<Placement>
  distance?: MaybeRefOrGetter<number>
  skidding?: MaybeRefOrGetter<number>
  arrow?: Readonly<Ref<HTMLElement | null>>
  /** Told how the trigger's width and the height that is left change; the height is in the box's style as well. */
  resized?: (box: HTMLElement, triggerWidth: number, availableHeight: number) => void
}

export function useFloatingBox(
  trigger: Readonly<Ref<HTMLElement | null>>,
  box: Readonly<Ref<HTMLElement | null>>,
  { open, placement, distance = 0, skidding = 0, arrow: pointer, resized }: FloatingBoxOptions,
) {
  const floating = useFloating(trigger, box, {
    open,
    placement: () => toValue(placement),
    strategy: 'fixed',
    // The transform is left to the slide-in.
    transform: false,
    whileElementsMounted: autoUpdate,
    middleware: () => [
      offset({ mainAxis: toValue(distance), crossAxis: toValue(skidding) }),
      flip({ padding: EDGE }),
      shift({ padding: EDGE }),
      size({
        padding: EDGE,
        apply({ elements: { floating: element }, rects, availableHeight }) {
          const height = Math.max(0, availableHeight)
          element.style.setProperty('--base-dropdown-available-height', `${height}px`)
          resized?.(element, rects.reference.width, height)
        },
      }),
      ...(pointer ? [arrow({ element: pointer, padding: ARROW })] : []),
    ],
  })

  const side = computed(() => floating.placement.value.split('-')[0] as Side)
  const arrowStyle = computed<CSSProperties>(() => {
    const { x, y } = floating.middlewareData.value.arrow ?? {}
    const opposite = { top: 'bottom', bottom: 'top', left: 'right', right: 'left' }[side.value]
    return {
      left: x === undefined ? undefined : `${x}px`,
      top: y === undefined ? undefined : `${y}px`,
      [opposite]: `${-ARROW}px`,
    }
  })
  const style = computed<CSSProperties>(() => ({
    ...floating.floatingStyles.value,
    visibility: floating.isPositioned.value || !open.value ? undefined : 'hidden',
  }))
  return { isPositioned: floating.isPositioned, placement: floating.placement, side, style, arrowStyle }
}
