// A colleague who is dragged from the directory onto a chat or a list of participants.
import { hasTexts, parseJson } from '#ui/foundation/checks.ts'
import type { Contact } from '#ui/state/directory/contact.ts'
import { store } from '#ui/state/store.ts'

export function isContactDragged(): boolean {
  const [first] = store.state.draggedItems ?? []
  return store.state.dragActive && first?.kind === 'string' && first.type !== 'callid'
}

/** Any program can drop such a text, so only the id is taken from it. */
export function droppedContact({ dataTransfer }: DragEvent): Contact | undefined {
  const record = parseJson(dataTransfer?.getData('text') ?? null)
  return hasTexts(record, 'user_id') ? store.state.contacts?.getByUserId(record.user_id) : undefined
}
