// The items that a menu's owner gives. Of a very long menu only those in view exist.
import { Comment, defineComponent, Fragment, h, onBeforeUnmount, shallowRef, type VNode } from 'vue'
import { LONG_LIST, VirtualRows, type RowsHandle } from '#ui/kit/lists/longList.ts'
import type { Reveal } from '#ui/kit/menus/menuKeys.ts'

function flatten(nodes: VNode[]): VNode[] {
  return nodes.flatMap((node) => {
    if (node.type === Fragment) return Array.isArray(node.children) ? flatten(node.children as VNode[]) : []
    return node.type === Comment ? [] : [node]
  })
}

export interface MenuItemsHandle {
  /** Only a long menu has it. */
  reveal?: Reveal
}

const nextFrame = () => new Promise(requestAnimationFrame)

export const MenuItems = defineComponent({
  name: 'MenuItems',
  setup(_props, { slots, expose }) {
    const rows = shallowRef<RowsHandle | null>(null)
    let last = 0
    let current = 0
    let isOpen = true
    onBeforeUnmount(() => (isOpen = false))

    const reveal: Reveal = async (place) => {
      // The first long list of a page has to load.
      while (isOpen && !rows.value) await nextFrame()
      rows.value?.scrollTo({ first: 0, last, current }[place])
      // The rows follow the scrolling one frame later.
      await nextFrame()
    }
    expose({
      get reveal() {
        return last > 0 ? reveal : undefined
      },
    })

    return () => {
      const content: VNode[] = slots.default?.() ?? []
      const items = flatten(content)
      last = items.length < LONG_LIST ? 0 : items.length - 1
      if (last === 0) return content
      current = Math.max(
        0,
        items.findIndex(({ props }) => props?.selected),
      )
      return h(
        VirtualRows,
        { ref: rows, count: items.length },
        { default: ({ index }: { index: number }) => items[index] },
      )
    }
  },
})
