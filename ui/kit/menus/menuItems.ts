// The items that a menu's owner gives. Of a very long menu only those in view exist.
import { Comment, defineComponent, Fragment, h, shallowRef, type VNode } from 'vue'
import { LONG_LIST, VirtualRows, type RowsHandle } from '#ui/kit/lists/longList.ts'

function flatten(nodes: VNode[]): VNode[] {
  return nodes.flatMap((node) => {
    if (node.type === Fragment) return Array.isArray(node.children) ? flatten(node.children as VNode[]) : []
    return node.type === Comment ? [] : [node]
  })
}

export interface MenuItemsHandle {
  /** Brings the items at one end of a long menu into being. */
  reveal: (end: 'first' | 'last') => Promise<void>
}

export const MenuItems = defineComponent({
  name: 'MenuItems',
  setup(_props, { slots, expose }) {
    const rows = shallowRef<RowsHandle | null>(null)
    let last = 0

    async function reveal(end: 'first' | 'last') {
      if (!rows.value) return
      rows.value.scrollTo(end === 'first' ? 0 : last)
      // The rows follow the scrolling one frame later.
      await new Promise(requestAnimationFrame)
    }
    expose({ reveal })

    return () => {
      const content: VNode[] = slots.default?.() ?? []
      const items = flatten(content)
      if (items.length < LONG_LIST) return content
      last = items.length - 1
      return h(
        VirtualRows,
        { ref: rows, count: items.length },
        { default: ({ index }: { index: number }) => items[index] },
      )
    }
  },
})
