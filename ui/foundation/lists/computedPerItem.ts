// A computed value for each member of a long list.
import { computed, type ComputedRef } from 'vue'

/**
 * Reading through the store's proxies is what makes a pass over thousands of records slow. The function that this returns reads
 * anew only the item that has changed, and wakes its caller only when the answer is another. Each such function costs some ten
 * objects for every item. So let one read several fields into a record, and `isSame` compare them.
 */
export function computedPerItem<Item extends object, Value>(
  read: (item: Item) => Value,
  isSame: (before: Value, now: Value) => boolean = Object.is,
): (item: Item) => Value {
  const readAgain = (item: Item, before: Value | undefined) => {
    const now = read(item)
    return before !== undefined && isSame(before, now) ? before : now
  }
  const known = new WeakMap<Item, ComputedRef<Value>>()
  return (item) => {
    let answer = known.get(item)
    if (!answer) known.set(item, (answer = computed<Value>((before) => readAgain(item, before))))
    return answer.value
  }
}
