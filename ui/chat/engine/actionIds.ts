// The ids by which the replies of the chat server are told apart. Some carry their context behind them.

/** The size of a page of messages. */
export const MSG_COUNT = 20

export const MessageFetchActionIds = {
  /** The newest reply of a thread, for the chat view. */
  CHAT: 'fetch_for_chat',
  THREAD: 'thread_first_page',
  THREAD_MORE: 'thread_older_page',
  /** The replies that were missed while the user was away. */
  MODIFIED_SINCE: 'thread_missed',
  /** Followed by "_" and the id of the first of a short page of missed replies. */
  SYNC_MANAGER_REMAINING: 'thread_remaining',
  /** Followed by "_" and the thread's id. */
  FETCH_FOR_CACHE: 'fetch_for_cache',
  /** Followed by "_" and the JSON text of `threadId` and `sessionId`. */
  THREAD_PARENT_MESSAGE: 'thread_parent_message',
  /** Followed by "|" and the id of the reply that has arrived. */
  NOTIFICATION: 'thread_notification',
  UNREAD: 'thread_unread',
} as const

export const ChatActionIds = {
  FETCH: 'chat_messages_fetch',
  FETCH_MORE: 'chat_messages_fetch_more',
  FETCH_MORE_FOR_SHARED: 'chat_messages_fetch_more_for_shared',
  /** Followed by "|" and the id of the message. */
  FETCH_REPLIED_MESSAGE: 'fetch_replied_message',
  FETCH_ADDED_SESSION: 'fetch_added_session',
  FETCH_TRANSFORMED_SESSION: 'fetch_transformed_session',
  FETCH_READ_STATE: 'fetch_read_state',
  FULL_SYNC: 'full_sync',
} as const

/** What follows the id and its one separator; undefined for another id. */
export const contextOf = (actionId: string, id: string): string | undefined =>
  actionId.startsWith(id) ? actionId.slice(id.length + 1) : undefined
