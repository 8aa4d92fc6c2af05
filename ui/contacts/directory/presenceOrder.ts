// Sorts the colleagues by their presence: who is online, then who was here last, then who has never been.
import { effect, onScopeDispose, shallowRef, type Ref, type ShallowRef } from 'vue'
import { colleagues } from '#ui/contacts/directory/colleagues.ts'
import type { Contact } from '#ui/state/directory/contact.ts'
import { store } from '#ui/state/store.ts'

/** Sorts by presence. Colleagues with an equal one keep their order. Somebody without a presence counts as never seen. */
export function sortByStatus(contacts: readonly Contact[]): Contact[] {
  const { byExtension } = store.state.presence.presence
  const online: Contact[] = []
  const offline: { contact: Contact; lastSeen: number }[] = []
  for (const contact of contacts) {
    const status = byExtension.get(contact.extension)?.online_status ?? 0
    if (status === 1) online.push(contact)
    else offline.push({ contact, lastSeen: status })
  }
  return online.concat(offline.sort((a, b) => b.lastSeen - a.lastSeen).map(({ contact }) => contact))
}

/**
 * The colleagues, sorted by presence at most once a frame, however many come and go.
 * @param isHeld true while nobody may change places, as when the user is about to press on a row
 */
export function useContactsSortedByStatus(
  isHeld: Readonly<Ref<boolean>>,
): Readonly<ShallowRef<readonly Contact[]>> {
  const sorted = shallowRef<readonly Contact[]>([])
  let shown: readonly Contact[] | undefined
  let frame = 0
  const sort = effect(
    () => {
      frame = 0
      const contacts = colleagues.value
      if (isHeld.value && contacts === shown) return
      shown = contacts
      sorted.value = sortByStatus(contacts)
    },
    { scheduler: () => (frame ||= requestAnimationFrame(sort)) },
  )
  onScopeDispose(() => cancelAnimationFrame(frame))
  return sorted
}
