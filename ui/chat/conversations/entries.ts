// Which entries the list of chats has, and in which order.
import { toRaw } from 'vue'
import { toMilliseconds } from '#ui/chat/records/message.ts'
import { computedPerItem } from '#ui/foundation/lists/computedPerItem.ts'
import type { Conversation } from '#ui/state/conversations/conversation.ts'
import type { Contact } from '#ui/state/directory/contact.ts'
import { store } from '#ui/state/store.ts'

interface Named {
  readonly name?: string | null | undefined
  readonly extension?: string | null | undefined
}

/** Whether the filter finds somebody: by the name, in capitals or not, or by the extension. */
export const matchesPerson = ({ name, extension }: Named, filter: string): boolean =>
  !!name?.toLowerCase().includes(filter.toLowerCase()) || !!extension?.includes(filter)

/** The name and extension by which an entry is found. A call without a chat has them only if it is with a colleague. */
export const partyOf = computedPerItem(({ chat_session: chat, call_session: call }: Conversation): Named => {
  if (chat?.group) return { name: chat.group.name }
  const party: Named | false | undefined = chat
    ? store.getters.getContactByUserId(chat.remote ?? '')
    : !call?.confid && store.state.contacts?.getByExtension(call?.number ?? '')
  return party ? { name: party.name, extension: party.extension } : {}
})

export const filterSessions = (entry: Conversation, filter: string): boolean =>
  matchesPerson(partyOf(entry), filter)

/** The colleagues that are offered to be written to, but for those of `listed`, by name. */
export function matchingContacts(
  filter: string,
  listed: ReadonlySet<unknown>,
  collator: Intl.Collator,
): Contact[] {
  return (store.state.contacts?.array ?? [])
    .filter(
      (one) => one.show_in_app && !one.suspend && !listed.has(one.extension) && matchesPerson(one, filter),
    )
    .sort((a, b) => collator.compare(a.name, b.name))
}

/** When the last message was written, in nanoseconds; without one, when the chat was opened, in milliseconds. */
type Activity = bigint | number | null

export function compareActivity(a: Activity, b: Activity): number {
  if (a === null || b === null) return Number(a !== null) - Number(b !== null)
  if (typeof a === 'bigint')
    return typeof b === 'bigint' ? Number(b > a) - Number(b < a) : b - toMilliseconds(a)
  return typeof b === 'bigint' ? toMilliseconds(b) - a : 0
}

export const activityOf = ({ chat_session: chat }: Conversation): Activity =>
  chat && (chat.message?.timestamp ?? chat.timestamp)

/**
 * The order of the list: calls without a chat, then the newest first. It reads behind Vue's proxies, so that a new
 * message starts no sort.
 */
export const compareConversations = (a: Conversation, b: Conversation): number =>
  compareActivity(activityOf(toRaw(a)), activityOf(toRaw(b)))

export function isSelected(entry: Conversation): boolean {
  const { selectedSession, selectedExtension, selectedArchived } = store.state
  const chat = entry.chat_session
  if (!chat) return false
  if (chat.group) return selectedSession === chat.id
  if (entry.archived) return selectedArchived === chat.remote
  return !!selectedExtension && selectedExtension.extension === entry.remote_extension
}

export const pinnedAt = ({ chat_session }: Conversation): bigint =>
  (store.state.chat.features.pinSessionEnabled && chat_session?.pinned_timestamp) || 0n

/** The closed chats. The pinned ones come first here, too. */
export function closedConversations(): Conversation[] {
  const closed = new Set(store.state.closedChats)
  return store.getters.chatConversations
    .filter(({ id }) => closed.has(id ?? ''))
    .sort((a, b) => Number(pinnedAt(b) - pinnedAt(a)) || compareConversations(a, b))
}

/**
 * The pin's time that the server must be asked for, so that the chat at `from` lands at `to`. `times` are those of the
 * pinned chats, the latest first.
 */
export function pinTimeAfterMove(times: readonly bigint[], from: number, to: number): bigint | undefined {
  const [there, below] = [times[to], times[to + 1]]
  if (from === to || there === undefined) return undefined
  if (from > to) return there + 1n
  return below === undefined ? there - 1n : below + 1n
}
