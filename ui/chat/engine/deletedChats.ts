// What becomes of the texts that the user has written in a chat, and that nobody has got, when the chat is deleted.
import { ChatActions } from '#ui/chat/chat.wire.ts'
import { heldSession } from '#ui/chat/engine/lookups.ts'
import { messageOf } from '#ui/chat/engine/outgoing.ts'
import { request } from '#ui/chat/engine/senders.ts'
import { formatMentionMessage } from '#ui/chat/engine/text/mentions.ts'
import { summaryOf } from '#ui/chat/engine/text/summary.ts'
import { lost, markAnswered } from '#ui/chat/engine/unanswered.ts'
import { MessageDraft } from '#ui/chat/records/messageDraft.ts'
import { drafts } from '#ui/foundation/drafts.ts'
import { tLabel } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { perLink } from '#ui/session/link/perLink.ts'

/** Whoever deletes a chat here gives up what they have written in it. */
const deletedHere = perLink(() => new Set<string>())

export function sessionDelete(session_id: string): void {
  deletedHere().add(session_id)
  request(ChatActions.DELETE_SESSION, { session_id })
}

/** Of an edit what the user has changed, and what it had interrupted. */
function textsIn({ content, editingMessage, interrupted }: MessageDraft): string[] {
  const isUnchanged = editingMessage.id && content === formatMentionMessage(editingMessage.original_content)
  return [...(interrupted ? textsIn(interrupted.draft) : []), isUnchanged ? '' : content.trim()]
}

/** Somebody else, or another of the user's devices, may have deleted it: then the notice has what was written. */
export function giveUpTexts(sessionId: string): void {
  const unsent = lost('message').filter(({ fields }) => fields.session_id === sessionId)
  const texts = unsent.map((entry) => summaryOf(messageOf(entry)))
  texts.push(...textsIn(drafts.chat.get(sessionId) ?? new MessageDraft()))
  markAnswered('message', ...unsent.map(({ id }) => id))
  for (const kept of [drafts.chat, drafts.chatMentions, drafts.voice]) kept.delete(sessionId)
  if (deletedHere().delete(sessionId)) return
  const { name, remote_name: about = name ?? '' } = heldSession(sessionId) ?? {}
  for (const text of texts.filter(Boolean))
    toast.error(`${tLabel('common.failed')} ${text}`, { about, timeout: Infinity })
}
