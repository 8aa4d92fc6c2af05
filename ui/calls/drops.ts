// Reads what is dropped on a call screen. Any program can make a drop, so only a dialable number and a name are taken.
import type { PickedContact, RingGroup } from '#ui/calls/engine/callmanager/state.ts'
import { isDialPadText, toDialledNumber } from '#ui/calls/numbers.ts'
import { parseRecord } from '#ui/foundation/checks.ts'
import { logger } from '#ui/foundation/logger.ts'
import { store } from '#ui/state/store.ts'

type Drop = Pick<DragEvent, 'dataTransfer'>

/** Whether a text is dragged over the window, as entries of the directory are. The picture of a call doesn't count. */
export function isEntryDragged(): boolean {
  const first = store.state.draggedItems?.[0]
  return store.state.dragActive && first?.kind === 'string' && first.type !== 'callid'
}

function readDrop({ dataTransfer }: Drop, field: 'extension' | 'number'): RingGroup | undefined {
  const text = dataTransfer?.getData('text').trim()
  if (!text) return undefined
  const record = parseRecord(text)
  // The log doesn't get the parser's own message, which would quote what was dropped.
  if (!record) logger.app.warn('Error processing dropped contact', { error: 'It is no record' })
  const written = record?.[field]
  if (typeof written !== 'string' || !isDialPadText(written) || !/\d/.test(written)) return undefined
  const number = toDialledNumber(written)
  return { number, name: (typeof record?.name === 'string' && record.name) || number }
}

/** The colleague with that extension, or else the number under a name. */
export const personOf = (extension: string, name = extension): PickedContact =>
  store.state.contacts?.getByExtension(extension) ?? { extension, name }

export function droppedPerson(drop: Drop): PickedContact | undefined {
  const dropped = readDrop(drop, 'extension')
  return dropped && personOf(dropped.number, dropped.name)
}

/** A queue, a ring group or an agent. */
export const droppedGroup = (drop: Drop): RingGroup | undefined => readDrop(drop, 'number')
