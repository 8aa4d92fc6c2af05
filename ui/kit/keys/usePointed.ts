// What the keys point at in a list of choices: a thing, wherever it moves to, and not what has come to its place.
import { computed, shallowRef } from 'vue'

export function usePointed<Thing>(things: () => readonly Thing[], keyOf: (thing: Thing) => unknown) {
  const pointed = shallowRef<{ key: unknown; position: number }>()
  /** The position of the thing that is pointed at; -1 for none. */
  const at = computed({
    get() {
      if (!pointed.value) return -1
      const { key, position } = pointed.value
      const list = things()
      const thing = list[position]
      // The former position is tried first, since in a list of thousands the thing is rarely anywhere else.
      return thing && keyOf(thing) === key ? position : list.findIndex((other) => keyOf(other) === key)
    },
    set(position) {
      const thing = things()[position]
      pointed.value = thing && { key: keyOf(thing), position }
    },
  })
  /** Whether the thing has left the list by itself. Enter may still be meant for it. */
  const hasGone = () => !!pointed.value && at.value < 0
  return { at, hasGone }
}
