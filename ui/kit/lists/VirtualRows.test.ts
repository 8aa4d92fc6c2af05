// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { h, nextTick, shallowRef } from 'vue'
import VirtualRows from '#ui/kit/lists/VirtualRows.vue'
import { mount } from '#ui/testing/mount.ts'

test.each([false, true])(
  'of two rows with one key none stays when others come (recycled: %s)',
  async (recycle) => {
    vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(500)
    const rows = shallowRef<string[]>([])
    const { root } = mount(() => {
      const [listed, keyOf] = [rows.value, (index: number) => rows.value[index] ?? index]
      const textOf = ({ index }: { index: number }) => listed[index]
      return h(VirtualRows, { count: listed.length, rowHeight: 20, keyOf, recycle }, { default: textOf })
    })
    for (const next of [['a', 'b', 'b', 'c'], ['b', 'x', 'y', 'c'], ['z']]) {
      rows.value = next
      await nextTick()
      expect([...root.querySelectorAll('.row')].map(({ textContent }) => textContent)).toEqual(next)
    }
  },
)
