// Gives the user's words back when the chat server refuses them: an edit to its composer, a new group to its form. A
// refused message stays in its chat.
import { ChatErrorCode } from '#ui/chat/chat.wire.ts'
import { formatMentionMessage } from '#ui/chat/engine/text/mentions.ts'
import { markAnswered, markLost, unanswered, type Unanswered } from '#ui/chat/engine/unanswered.ts'
import { ChatGroupType } from '#ui/chat/records/chatSession.ts'
import { MessageDraft } from '#ui/chat/records/messageDraft.ts'
import { drafts } from '#ui/foundation/drafts.ts'
import { useGroupChatStore } from '#ui/state/groupChat.ts'
import { pinia } from '#ui/state/pinia.ts'
import { store } from '#ui/state/store.ts'

/** Puts the edited text back into its composer as plain text, unless the user is writing something else there. */
function returnEdit({ fields: { session_id, thread_id, body } }: Unanswered<'edit'>): void {
  const [kept, place] = thread_id ? [drafts.thread, thread_id] : [drafts.chat, session_id]
  if (!kept.get(place)?.content) kept.set(place, new MessageDraft(formatMentionMessage(body)))
}

/** Puts the group back into the form for new groups, unless the user has begun another one there. */
export function returnGroup({ fields: { name, participants, group_type } }: Unanswered<'group'>): void {
  const form = useGroupChatStore(pinia)
  if (form.groupChatName.trim() || form.selectedGroupParticipants.length > 0) return
  form.setName(name)
  form.isShared = group_type === ChatGroupType.SHARED
  form.setParticipants(participants.flatMap((userId) => store.state.contacts?.getByUserId(userId) ?? []))
}

/**
 * Takes the refusal of an edit or a deletion. While the chat server is unavailable, the change waits for the next
 * synchronisation, and is then asked for again.
 */
export function handleChangeRefused(kind: 'edit' | 'deletion', id: string, errorCode: unknown): void {
  if (errorCode === ChatErrorCode.UNAVAILABLE) {
    markLost(kind, id)
    return
  }
  unanswered('edit')
    .filter((entry) => kind === 'edit' && entry.id === id)
    .forEach(returnEdit)
  markAnswered(kind, id)
}

export function handleGroupRefused(id: string): void {
  unanswered('group')
    .filter((entry) => entry.id === id)
    .forEach(returnGroup)
  markAnswered('group', id)
}
