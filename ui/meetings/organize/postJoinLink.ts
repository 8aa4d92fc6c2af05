// Writes into a chat how to join the meeting that was made from it.
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { dispatchMessage } from '#ui/chat/messages/window/outgoing.ts'
import { MessageStatus, MessageType, nowTimestamp } from '#ui/chat/records/message.ts'
import { MessageFactory } from '#ui/chat/records/messageFactory.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { store } from '#ui/state/store.ts'

export function postJoinLink(session_id: string, link: string): void {
  const message = MessageFactory.createMessage({
    session_id,
    type: MessageType.TEXT,
    body: {
      from: store.state.currentUser.user_id,
      status: MessageStatus.SENDING,
      content: `${t('meeting.join-meeting-with-link')} ${link}`.trim(),
      deleted: false,
    },
    timestamp: nowTimestamp(),
  })
  dispatchMessage(message)
  // If the chat is open, it shows the message like one that the user has written on another device.
  ChatAPI.emitter.emit('chat_message_carbon_copy', message)
}
