// The names under which the chat server's frames travel over the client proxy.

export const ThreadActions = {
  SEND_MESSAGE: 'chat_action_thread_send_msg',
  SEND_SUBTYPED_MESSAGE: 'chat_action_thread_send_subtype_msg',
  FETCH_MESSAGES: 'chat_action_thread_messages',
  FETCH_MODIFIED: 'chat_action_thread_modified',
} as const

/** Actions that older chat servers don't know. */
export const CHAT_ACTIONS_WITH_COMPATIBILITY_CHECK: readonly string[] = [
  'chat_action_kick_participant',
  'chat_action_mute',
  'chat_action_pin_session',
  'chat_action_pin_reorder_session',
  'chat_action_pin_message',
  'chat_action_unread_session',
  'chat_action_msgs_delete',
  'chat_action_send_subtype_msg',
]

export const ThreadEvents = {
  CARBON_COPY: 'thread_event_carbon_copy',
  MESSAGE_RECEIVED: 'thread_event_msg',
  MESSAGE_DELIVERED: 'thread_event_delivered',
  LIST_DELIVERED: 'thread_event_list_delivered',
  SEEN: 'thread_event_seen',
  CARBON_SEEN: 'thread_event_carbon_seen',
  CREATED: 'thread_event_created',
  DELETED: 'thread_event_deleted',
  MUTED: 'thread_event_muted',
  RENAMED: 'thread_event_renamed',
  MESSAGES_DELETED: 'thread_event_msgs_deleted',
  MESSAGE_REACTION: 'thread_event_msg_reaction',
  MESSAGE_EDITED: 'thread_event_msg_edited',
} as const
export type ThreadEvents = (typeof ThreadEvents)[keyof typeof ThreadEvents]
