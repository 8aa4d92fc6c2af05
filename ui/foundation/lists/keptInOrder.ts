// A long list that stays sorted while its members change.
import { computed, type ComputedRef } from 'vue'
import { computedPerItem } from '#ui/foundation/lists/computedPerItem.ts'

interface Place<Item, Key> {
  item: Item
  key: Key
}

/**
 * The whole list is sorted only when `items` gives another one. A member whose key has changed is moved alone, to before the
 * members with an equal key.
 */
export function keptInOrder<Item extends object, Key>(
  items: () => readonly Item[],
  readKey: (item: Item) => Key,
  compare: (a: Key, b: Key) => number,
): ComputedRef<Item[]> {
  const keyOf = computedPerItem(readKey)
  let members: readonly Item[] | undefined
  let places: Place<Item, Key>[] = []

  function move(place: Place<Item, Key>): void {
    places.splice(places.indexOf(place), 1)
    place.key = keyOf(place.item)
    const at = places.findIndex(({ key }) => compare(place.key, key) <= 0)
    places.splice(at < 0 ? places.length : at, 0, place)
  }

  return computed(() => {
    if (members === items()) places.filter(({ item, key }) => keyOf(item) !== key).forEach(move)
    else {
      members = items()
      places = members.map((item) => ({ item, key: keyOf(item) })).sort((a, b) => compare(a.key, b.key))
    }
    return places.map(({ item }) => item)
  })
}
