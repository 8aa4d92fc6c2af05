// What is dragged out of the directory, and the call that is dragged into it.
import { findCallSessionByUid } from '#ui/calls/engine/callmanager/state.ts'
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { parseJson } from '#ui/foundation/checks.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { store } from '#ui/state/store.ts'

const CALL_TYPE = 'callid'

/** A contact as a plain record. JSON would leave out what it keeps behind getters. */
function plainRecordOf(contact: Contact): object {
  const { id, avatar, dnd, hint, mobile_phones } = contact
  return { ...Object.fromEntries(Object.entries(contact)), id, avatar, dnd, hint, mobile_phones }
}

export function startEntryDrag({ dataTransfer }: DragEvent, entry: object): void {
  dataTransfer?.setData('text', JSON.stringify(entry instanceof Contact ? plainRecordOf(entry) : entry))
  // This type tells the drag from one of any other text. While it is on its way, only the types can be read.
  dataTransfer?.setData('directory-entry', '')
}

export function isCallDragged(): boolean {
  const first = store.state.draggedItems?.[0]
  return store.state.dragActive && first?.kind === 'string' && first.type === CALL_TYPE
}

/** The call that was dropped. Any program can make such a drag, so it counts only if the user has that call. */
export function droppedCall({ dataTransfer }: DragEvent): CallSession | undefined {
  const uid = parseJson(dataTransfer?.getData(CALL_TYPE) ?? null)
  return typeof uid === 'string' ? findCallSessionByUid(store.state.callmanager, uid) : undefined
}
