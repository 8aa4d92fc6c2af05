// Arrow keys through a list that is shown, round and round; Enter takes the current item.
import { nextTick, onMounted, ref } from 'vue'
import { useKeyboardShortcut } from '#ui/kit/keys/useKeyboardShortcut.ts'

/**
 * @param count how many items there are
 * @param focus gives an item the keyboard's focus
 * @param choose takes the current item
 */
export function useMenuKeys(count: () => number, focus: (index: number) => void, choose: () => void) {
  const focusedIndex = ref(0)
  const point = (index: number) => {
    if (count() === 0) return
    focusedIndex.value = (index + count()) % count()
    focus(focusedIndex.value)
  }
  useKeyboardShortcut('ArrowDown', () => point(focusedIndex.value + 1))
  useKeyboardShortcut('ArrowUp', () => point(focusedIndex.value - 1))
  useKeyboardShortcut('Enter', choose)
  onMounted(async () => {
    await nextTick()
    point(0)
  })
  return focusedIndex
}
