// What the chat server refuses to do comes back to where the user has written it. A refused message stays in its chat.
import { ChatErrorCode } from '#ui/chat/chat.wire.ts'
import { formatMentionMessage } from '#ui/chat/engine/text/mentions.ts'
import { markAnswered, markLost, unanswered, type Unanswered } from '#ui/chat/engine/unanswered.ts'
import { ChatGroupType } from '#ui/chat/records/chatSession.ts'
import { MessageDraft } from '#ui/chat/records/messageDraft.ts'
import { drafts } from '#ui/foundation/drafts.ts'
import { useGroupChatStore } from '#ui/state/groupChat.ts'
import { pinia } from '#ui/state/pinia.ts'
import { store } from '#ui/state/store.ts'

/** As plain text, unless something else is being written there by now. */
function returnEdit({ fields: { session_id, thread_id, body } }: Unanswered<'edit'>): void {
  const [kept, place] = thread_id ? [drafts.thread, thread_id] : [drafts.chat, session_id]
  if (!kept.get(place)?.content) kept.set(place, new MessageDraft(formatMentionMessage(body)))
}

/** Unless the next group is begun by now. */
export function returnGroup({ fields: { name, participants, group_type } }: Unanswered<'group'>): void {
  const form = useGroupChatStore(pinia)
  if (form.groupChatName || form.selectedGroupParticipants.length > 0) return
  form.setName(name)
  form.isShared = group_type === ChatGroupType.SHARED
  form.setParticipants(participants.flatMap((userId) => store.state.contacts?.getByUserId(userId) ?? []))
}

/** One that only has to wait for the chat server is made after the next synchronisation. */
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
