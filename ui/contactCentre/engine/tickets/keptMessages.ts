// What a reload must not lose: the messages that the service hasn't taken yet, the ids of failed messages in whose
// place others went, and the ids of messages that are surely none of those. The service goes on listing the failed
// ones, and whoever sent them again would send them twice.
import { keptList } from '#ui/state/keptList.ts'
import type { MailFields } from '#ui/contactCentre/engine/tickets/ticketMessage.ts'
import type { OmniContentType, OmniFileRecord } from '#ui/contactCentre/omni.wire.ts'
import { hasTexts } from '#ui/foundation/checks.ts'

export interface UntakenMessage {
  ticketId: string
  id: string
  time: number
  follows?: readonly string[]
  message: string
  contentType: OmniContentType
  private: boolean
  /** The files that are on the server already. */
  files: OmniFileRecord[]
  /** The names of the files that are not on the server: a reload loses them. */
  missing?: string[]
  mail?: MailFields | undefined
  templateData?: unknown
}

const isUntaken = (value: unknown): value is UntakenMessage =>
  hasTexts(value, 'ticketId', 'id', 'message') && typeof value.time === 'number' && Array.isArray(value.files)

const isId = (value: unknown): value is string => typeof value === 'string'

const untaken = keptList('cc-untaken-', isUntaken)
const replaced = keptList('cc-replaced-', isId)
const renamed = keptList('cc-renamed-', isId)

/** Far more than an agent's open conversations hold. */
const MOST_IDS = 1000

/** The messages that the service hasn't taken, in the order in which they were written. */
export const untakenMessages = untaken.read

export const keepUntaken = (message: UntakenMessage): void =>
  untaken.write([...untaken.read().filter(({ id }) => id !== message.id), message])

/** Forgets messages that the service has, or whose conversation is over. */
export function forgetUntaken(isOver: (message: UntakenMessage) => boolean): void {
  const list = untaken.read()
  const left = list.filter((message) => !isOver(message))
  if (left.length < list.length) untaken.write(left)
}

/** Forgets all untaken messages at a sign-out. */
export const forgetAllUntaken = (): void => untaken.write([])

/** The ids of failed messages in whose place others went. These outlast a sign-out. */
export const replacedIds = replaced.read

export const keepReplaced = (id: string): void => replaced.write([...replaced.read(), id].slice(-MOST_IDS))

/** The new ids of messages that were taken while another of their conversation was not: none of them is that one. */
export const renamedIds = renamed.read

export function keepRenamed(ticket: string, id: string): void {
  if (untaken.read().some(({ ticketId }) => ticketId === ticket))
    renamed.write([...renamed.read(), id].slice(-MOST_IDS))
}
