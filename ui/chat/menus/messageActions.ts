// What the entries of a message's menu do.
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { database } from '#ui/chat/engine/chatDatabase.ts'
import { FileSharingModule } from '#ui/chat/engine/files/fileSharing.ts'
import { formatMentionMessage } from '#ui/chat/engine/text/mentions.ts'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import { MessageStatus, type Message } from '#ui/chat/records/message.ts'
import { MessageDraft } from '#ui/chat/records/messageDraft.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { ForwardMessageModalData, useModalsStore } from '#ui/state/modals.ts'
import { dispatch, store } from '#ui/state/store.ts'
import type { MessageMenuBus } from '#ui/widgets/contextMenu/slots.ts'

/** The chat server doesn't have it. */
export const isUnsent = ({ status }: Message): boolean =>
  status === MessageStatus.SENDING || status === MessageStatus.FAILED

const readableText = ({ isMentionType, text }: Message) => (isMentionType ? formatMentionMessage(text) : text)

export const copiedText = (message: Message, selection: string): string =>
  message.file?.name ?? (selection || readableText(message))

/** Into the composer under the message: its thread's, or its chat's. */
function updateDraft({ thread_id, session_id }: Message, draft: MessageDraft): Promise<void> {
  return thread_id
    ? dispatch('threads/saveThreadDraft', { parentMessageId: thread_id, message: draft })
    : dispatch('chat/updateDraftMessage', { session_id, draft_message: draft })
}

/** What was typed and attached stays; an edit that was under way ends. */
export async function handleReply(message: Message, session: ChatSession): Promise<void> {
  const { id, thread_id } = message
  if (thread_id) void ChatAPI.openThreadForMessage(thread_id, session.id)
  const { content, clipboardFiles } = thread_id
    ? store.getters['threads/getThreadDraft'](thread_id)
    : session.draft_message
  await Promise.all([
    dispatch('chat/cacheRepliedMessage', message),
    updateDraft(message, new MessageDraft(content, id, clipboardFiles)),
  ])
}

export function handleEdit(message: Message): Promise<void> {
  const editing = { id: message.id, original_content: message.text, msg_type: message.type }
  return updateDraft(message, new MessageDraft(readableText(message), null, [], editing))
}

export const createThread = (message: Message): Promise<void> =>
  ChatAPI.openThread(message.session_id, message)

export function handleForward(message: Message, bus: MessageMenuBus): void {
  useModalsStore().updateForwardMessageModalData(new ForwardMessageModalData(message, bus))
}

export async function handlePin(
  { id }: Message,
  { id: sessionId, pinned_message: pinned }: ChatSession,
): Promise<void> {
  if (pinned?.id === id) return
  const isConfirmed =
    !pinned ||
    (await useConfirmDialog().confirm({
      title: t('chat.pin-message'),
      description: `${t('chat.pin-msg-modal-message')} ${t('chat.pin-msg-modal-title')}`,
      confirmLabel: t('chat.pin'),
    }))
  if (isConfirmed) ChatAPI.messagePin(sessionId, id)
}

export function handleInfoClicked({ id, session_id }: Message): void {
  ChatAPI.getMessageInfo(session_id, id)
  useModalsStore().updateMessageInfoModalData(id)
}

/** What never left goes without a question, and so does its upload. */
export async function handleDelete(message: Message, bus: MessageMenuBus): Promise<void> {
  if (!isUnsent(message)) {
    bus.emit('open-delete-message-dialog', message)
    return
  }
  FileSharingModule.cancel(message.id)
  bus.emit('message-deleted-locally', { sessionId: message.session_id, msgId: message.id })
  await database().remove(message.id)
}
