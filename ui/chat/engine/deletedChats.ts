// What becomes of the texts that the user has written in a chat, and that nobody has got, when the chat is deleted.
import { ChatActions } from '#ui/chat/chat.wire.ts'
import { heldSession } from '#ui/chat/engine/lookups.ts'
import { messageOf } from '#ui/chat/engine/outgoing.ts'
import { request } from '#ui/chat/engine/senders.ts'
import { formatMentionMessage } from '#ui/chat/engine/text/mentions.ts'
import { summaryOf } from '#ui/chat/engine/text/summary.ts'
import { lost, markAnswered } from '#ui/chat/engine/unanswered.ts'
import type { Message } from '#ui/chat/records/message.ts'
import { MessageDraft } from '#ui/chat/records/messageDraft.ts'
import { drafts } from '#ui/foundation/drafts.ts'
import { tLabel } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { perLink } from '#ui/session/link/perLink.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'

/** A thread, or the message that is its root: both have the same id. */
type Root = Pick<Message, 'id' | 'session_id'>

/** The chats that the user has deleted on this device, and with them what was being written there. */
const deletedHere = perLink(() => new Set<string>())

export function sessionDelete(session_id: string): void {
  deletedHere().add(session_id)
  request(ChatActions.DELETE_SESSION, { session_id })
}

/** The texts in a draft. An edit that changes nothing has none, but may have interrupted another draft. */
function textsIn({ content, editingMessage, interrupted } = new MessageDraft()): string[] {
  const isUnchanged = editingMessage.id && content === formatMentionMessage(editingMessage.original_content)
  return [...(interrupted ? textsIn(interrupted.draft) : []), isUnchanged ? '' : content.trim()]
}

function tellUnsent(sessionId: string, texts: readonly string[]): void {
  const { name, remote_name: about = name ?? '' } = heldSession(sessionId) ?? {}
  for (const text of texts.filter(Boolean))
    toast.error(`${tLabel('common.failed')} ${text}`, { about, timeout: Infinity })
}

/**
 * Shows the unsent reply of a thread that was deleted. It also waits at the thread's root, from where the user can
 * begin the thread anew, but would hardly look there.
 */
export const tellUnsentReply = ({ id, session_id }: Root): void =>
  tellUnsent(session_id, textsIn(drafts.thread.get(id)))

/** The threads in which the user is writing. Only the local store knows to which chats they belong. */
export async function findThreadsInWork(db: IDatabaseService): Promise<Root[]> {
  const ids = [...new Set([...drafts.thread.keys(), ...drafts.voice.keys()])]
  const roots = await Promise.all(ids.map(async (id) => (await db.getThreadById(id)) ?? db.getById(id)))
  return roots.filter((root) => root !== null)
}

/**
 * Forgets what the user was writing in a chat that was deleted. If it was deleted by somebody else, or on another of
 * the user's devices, a notice shows the texts.
 * @param threads in which something is being written, of whichever chats
 */
export function giveUpTexts(sessionId: string, threads: readonly Root[] = []): void {
  const unsent = lost('message').filter(({ fields }) => fields.session_id === sessionId)
  const roots = threads.filter(({ session_id }) => session_id === sessionId).map(({ id }) => id)
  const texts = [
    ...unsent.map((entry) => summaryOf(messageOf(entry))),
    ...textsIn(drafts.chat.get(sessionId)),
    ...roots.flatMap((id) => textsIn(drafts.thread.get(id))),
  ]
  markAnswered('message', ...unsent.map(({ id }) => id))
  const { chat, chatMentions, thread, threadMentions, voice } = drafts
  for (const kept of [chat, chatMentions, thread, threadMentions, voice])
    for (const id of [sessionId, ...roots]) kept.delete(id)
  if (!deletedHere().delete(sessionId)) tellUnsent(sessionId, texts)
}
