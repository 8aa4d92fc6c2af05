// The selection in the directory, as the present mode defines it: what rows show of it, and how a click changes it.
import { computed } from 'vue'
import { numberOf, selectionModes, type Pickable } from '#ui/contacts/directory/selectionModes.ts'
import { store } from '#ui/state/store.ts'
import { SelectionState } from '#ui/widgets/avatar/person.ts'

/** The rules of the present mode; undefined while nobody is being picked. */
export const rules = computed(() => selectionModes[store.state.selectionMode])

const picked = computed(() => new Set(rules.value?.picked().map((entry) => entry && numberOf(entry))))
const locked = computed(() => new Set(rules.value?.locked?.()))
const members = computed(() => new Set(rules.value?.members?.()))

/**
 * Whether an entry is selected. If a conference has failed to reach a number, a colleague can be picked again, but an
 * external number stays locked.
 */
export function selectionStateOf(entry: Pickable, { isExternal = false } = {}): SelectionState {
  const number = numberOf(entry)
  if (locked.value.has(number) || (isExternal && members.value.has(number)))
    return SelectionState.SELECTED_LOCKED
  return picked.value.has(number) ? SelectionState.SELECTED : SelectionState.NONE
}

export function selectItem(entry: Pickable, state = selectionStateOf(entry)): void {
  if (state === SelectionState.SELECTED) rules.value?.remove([entry])
  else if (state !== SelectionState.SELECTED_LOCKED) rules.value?.add([entry])
}

function openToAll(entries: readonly Pickable[]): Pickable[] {
  const taken = new Set([...locked.value, ...members.value])
  return entries.filter((entry) => !taken.has(numberOf(entry)))
}

/**
 * Whether all entries are selected. Locked ones count as selected. A conference that has called them all doesn't count,
 * since it may have reached nobody.
 */
export function allSelected(entries: readonly Pickable[]): boolean {
  const open = openToAll(entries)
  const numbers = picked.value
  const counted = rules.value?.members ? open : entries
  return counted.length > 0 && open.every((entry) => numbers.has(numberOf(entry)))
}

export function toggleAll(entries: readonly Pickable[]): void {
  if (allSelected(entries)) rules.value?.remove(entries)
  else rules.value?.add(openToAll(entries))
}
