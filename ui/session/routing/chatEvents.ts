// Which operation of the chat engine takes which event of the chat server.
import { ThreadEvents } from '#ui/chat/chatEvents.wire.ts'
import { hasForm } from '#ui/foundation/forms.ts'
import { noteUnknown } from '#ui/session/routing/unknown.ts'
import type { ChatEvent, ChatEventHandler } from '#ui/state/engines/ports.ts'
import { engine } from '#ui/state/engines/engines.ts'

const handlers = new Map<string, ChatEventHandler>([
  ['chat_event_session_created', 'handleSessionCreated'],
  ['chat_event_remote_session_created', 'handleSessionCreated'],
  ['chat_event_session_muted', 'handleGroupMuted'],
  ['chat_event_sessions_deleted', 'handleSessionsDeleted'],
  ['chat_event_session_pinned', 'handleSessionPinned'],
  ['chat_event_session_unpinned', 'handleSessionUnpinned'],
  ['chat_event_session_unread', 'handleSessionMarkedUnread'],
  ['chat_event_typing', 'handleSessionTyping'],
  ['chat_event_carbon_copy', 'handleMessageCarbonCopy'],
  ['chat_event_msg', 'handleMessageReceived'],
  ['chat_event_msg_sent', 'handleMessageSent'],
  ['chat_event_delivered', 'handleMessageDelivered'],
  ['chat_event_list_delivered', 'handleMessageDeliveredList'],
  ['chat_event_seen', 'handleMessageSeen'],
  ['chat_event_carbon_seen', 'handleMessageCarbonSeen'],
  ['chat_event_group_created', 'handleGroupCreated'],
  ['chat_event_participants_joined', 'handleGroupParticipantsJoined'],
  ['chat_event_added', 'handleGroupAdded'],
  ['chat_event_participant_left', 'handleGroupParticipantLeft'],
  ['chat_event_participant_kicked', 'handleGroupParticipantKicked'],
  ['chat_event_group_renamed', 'handleGroupRenamed'],
  ['chat_event_group_transformed', 'handleGroupTransformedIntoShared'],
  ['chat_event_group_icon_updated', 'handleGroupIconChanged'],
  ['chat_event_message_pinned', 'handleMessagePinned'],
  ['chat_event_message_unpinned', 'handleMessageUnpinned'],
  ['chat_event_pinned_message_removed', 'handlePinnedMessageRemoved'],
  ['chat_event_msgs_deleted', 'handleChatMessagesDeleted'],
  ['chat_event_admin_assigned', 'handleAdminAssigned'],
  ['chat_event_msg_reaction', 'handleMessageReaction'],
  ['chat_event_msg_edited', 'handleChatMessageEdited'],
  [ThreadEvents.CARBON_COPY, 'handleThreadMessageCarbonCopy'],
  [ThreadEvents.MESSAGE_RECEIVED, 'handleThreadMessageReceived'],
  [ThreadEvents.MESSAGE_DELIVERED, 'handleThreadMessageDelivered'],
  [ThreadEvents.LIST_DELIVERED, 'handleThreadMessageDeliveredList'],
  [ThreadEvents.SEEN, 'handleThreadMessageSeen'],
  [ThreadEvents.CARBON_SEEN, 'handleThreadMessageCarbonSeen'],
  [ThreadEvents.DELETED, 'handleThreadDeleted'],
  [ThreadEvents.RENAMED, 'handleThreadRenamed'],
  [ThreadEvents.MESSAGES_DELETED, 'handleThreadMessagesDeleted'],
  [ThreadEvents.MESSAGE_REACTION, 'handleThreadMessageReaction'],
  [ThreadEvents.MESSAGE_EDITED, 'handleChatMessageEdited'],
])

const threadEvents = new Set<string>(Object.values(ThreadEvents))

export const isChatEvent = (name: string): boolean => name.startsWith('chat_event') || threadEvents.has(name)

export function handleChatEvent(event: ChatEvent): unknown {
  const chat = engine('chat')
  const handler = handlers.get(event.event)
  if (handler) return chat[handler](event)

  switch (event.event) {
    case 'chat_event_features':
      chat.setFeatureFlags(event.flags)
      return undefined
    case 'chat_event_feature_updated':
      chat.setFeatureFlag(event)
      return undefined
    case 'chat_event_config':
      chat.setChatConfig(event.config)
      return undefined
    case ThreadEvents.CREATED:
      // The event's own id would be taken for the thread's.
      delete event.id
      return chat.handleThreadCreated(event)
    case ThreadEvents.MUTED:
      return hasForm(event, { flags: ['muted'] }) && event.muted === true
        ? chat.handleThreadMuted(event)
        : chat.handleThreadUnmuted(event)
    default:
      // Newer servers report more than this client knows; what has an id shows as a note in its conversation.
      if (event.event.startsWith('chat_event') && event.id) return chat.handleUnsupportedEvent(event)
      noteUnknown('event', event.event)
      return undefined
  }
}
