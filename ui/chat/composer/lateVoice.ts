// Sends a voice message that became ready only after its user had turned away from its chat or thread.
import { draftOf, saveDraft, type Place } from '#ui/chat/composer/drafts.ts'
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { ThreadEventsInternal } from '#ui/chat/engine/emitter.ts'
import { dispatchMessage, fileMessages } from '#ui/chat/messages/window/outgoing.ts'
import { MessageType } from '#ui/chat/records/message.ts'
import { MessageDraft } from '#ui/chat/records/messageDraft.ts'
import { sendInThread } from '#ui/chat/threads/threadCreation.ts'

export async function sendVoiceLate(file: File, place: Place): Promise<void> {
  const draft = draftOf(place)
  const messages = fileMessages([file], MessageType.VOICE, draft.replyMsgId, place)
  if (draft.replyMsgId) saveDraft(place, Object.assign(new MessageDraft(), draft, { replyMsgId: null }))
  for (const message of messages)
    if (place.thread_id) await sendInThread(message)
    else {
      dispatchMessage(message)
      // The user may have come back to the chat, which then shows the message.
      ChatAPI.emitter.emit(ThreadEventsInternal.NOTIFY_CHAT_COMPONENT_TO_FORWARD, place.session_id, message)
    }
}
