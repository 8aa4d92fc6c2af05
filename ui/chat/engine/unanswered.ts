// What the user has sent, changed or deleted, until the chat server has answered. It lies in the page storage and not with
// the messages, whose file is written later.
import type { ChatActions, ChatRequests, ThreadActions } from '#ui/chat/chat.wire.ts'
import { keptList } from '#ui/state/keptList.ts'
import { request } from '#ui/chat/engine/senders.ts'
import { hasTexts, isRecord } from '#ui/foundation/checks.ts'
import { serverNow } from '#ui/foundation/time/serverNow.ts'
import { perLink } from '#ui/session/link/perLink.ts'

interface Requests {
  message: (typeof ChatActions | typeof ThreadActions)['SEND_MESSAGE' | 'SEND_SUBTYPED_MESSAGE']
  edit: (typeof ChatActions | typeof ThreadActions)['EDIT_MESSAGE']
  deletion: typeof ChatActions.DELETE_MESSAGES
  group: typeof ChatActions.CREATE_GROUP
}
type Kind = keyof Requests

export interface Unanswered<Of extends Kind = Kind> {
  kind: Of
  /** The message's id, or the group's name; the server repeats it when it refuses. */
  id: string
  action: Requests[Of]
  fields: ChatRequests[Requests[Of]]
  /** When the user did it, by `serverNow`. */
  time: number
  /** The server has refused the request: it stays for the user to see, and is not sent again by itself. */
  isRefused?: boolean
  /** For a reply that waits for its thread: the name that the thread is to get. */
  threadName?: string
  /** For a new group: the ids of the groups that had its name before. */
  namesakes?: string[]
}

const isUnanswered = (value: unknown): value is Unanswered =>
  hasTexts(value, 'kind', 'id', 'action') && isRecord(value.fields) && typeof value.time === 'number'

const keyOf = ({ kind, id }: Pick<Unanswered, 'kind' | 'id'>) => `${kind} ${id}`

/** The requests that were sent on this link and can still be answered. Once it ends they count as lost. */
const underWay = perLink(() => new Set<string>())

const { read, write } = keptList('chat-unanswered-', isUnanswered)

/** Sends the request, for the first time or again after it was lost. */
export function ask({ kind, id, action, fields }: Unanswered): void {
  underWay().add(keyOf({ kind, id }))
  request(action, fields, id)
}

/** Remembers the request, in place of an earlier one of its kind about the same message. */
export function keepAsked<Of extends Kind>(asked: Omit<Unanswered<Of>, 'time'>): Unanswered<Of> {
  const entry = { ...asked, time: serverNow() }
  write([...read().filter((other) => keyOf(other) !== keyOf(entry)), entry])
  underWay().add(keyOf(entry))
  return entry
}

export const askAndKeep = <Of extends Kind>(asked: Omit<Unanswered<Of>, 'time'>): void =>
  ask(keepAsked(asked))

/** Whether this page has made the request, and not another of the user's devices. */
export const isAwaited = (kind: Kind, id: string): boolean => underWay().has(keyOf({ kind, id }))

export function markAnswered(kind: Kind, ...ids: string[]): void {
  for (const id of ids) underWay().delete(keyOf({ kind, id }))
  const list = read()
  const left = list.filter((entry) => entry.kind !== kind || !ids.includes(entry.id))
  if (left.length < list.length) write(left)
}

/** Notes that the request will get no answer on this link: the next synchronisation decides what becomes of it. */
export const markLost = (kind: Kind, id: string): unknown => underWay().delete(keyOf({ kind, id }))

export function markRefused(kind: Kind, id: string): void {
  markLost(kind, id)
  write(read().map((entry) => (keyOf(entry) === keyOf({ kind, id }) ? { ...entry, isRefused: true } : entry)))
}

/** The unanswered requests of one kind, in the order in which the user made them. */
export const unanswered = <Of extends Kind>(kind: Of): Unanswered<Of>[] =>
  read().filter((entry): entry is Unanswered<Of> => entry.kind === kind)

export const lost = <Of extends Kind>(kind: Of): Unanswered<Of>[] =>
  unanswered(kind).filter((entry) => !underWay().has(keyOf(entry)))

/** Forgets all requests when the user signs out. */
export const forgetUnanswered = (): void => write([])
