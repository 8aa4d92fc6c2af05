// A small panel beside a click, kept within the window.
import { computed, nextTick, ref, type Ref } from 'vue'

const MARGIN = 10

const within = (wanted: number, spare: number) => Math.max(MARGIN, Math.min(wanted, spare - MARGIN))

export function useOverlayPosition(panel: Readonly<Ref<HTMLElement | null>>) {
  const visible = ref(false)
  const position = ref({ x: 0, y: 0 })

  async function open({ clientX, clientY, detail, currentTarget }: MouseEvent): Promise<void> {
    // A click by keyboard has no place of its own.
    const button =
      detail === 0 && currentTarget instanceof Element ? currentTarget.getBoundingClientRect() : undefined
    position.value = { x: (button?.left ?? clientX) + MARGIN, y: button?.bottom ?? clientY }
    visible.value = true
    await nextTick()
    if (!panel.value) return
    const { x, y } = position.value
    const { offsetWidth, offsetHeight } = panel.value
    position.value = { x: within(x, innerWidth - offsetWidth), y: within(y, innerHeight - offsetHeight) }
  }

  const style = computed(() => ({
    position: 'fixed' as const,
    left: `${position.value.x}px`,
    top: `${position.value.y}px`,
  }))
  return { visible, position, style, open, close: () => (visible.value = false) }
}
