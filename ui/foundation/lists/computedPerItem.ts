// A computed value for each member of a long list.
import { computed, type ComputedRef } from 'vue'

/**
 * Reading through the store's proxies is what makes a pass over thousands of records slow. The function that this
 * returns reads anew only the item that has changed, and wakes its caller only when the answer is another.
 */
export function computedPerItem<Item extends object, Value>(
  read: (item: Item) => Value,
): (item: Item) => Value {
  const known = new WeakMap<Item, ComputedRef<Value>>()
  return (item) => {
    let answer = known.get(item)
    if (!answer) known.set(item, (answer = computed(() => read(item))))
    return answer.value
  }
}
