// The names of the requests to the PBX's text message service. Replies carry the name of their request.

export const SMSActions = {
  SYNC_CONVERSATIONS: 'sms_sync_conversations',
  SYNC_MESSAGES: 'sms_sync_messages',
  MESSAGE_UPDATES: 'sms_message_updates',
  GET_PERMISSIONS: 'sms_get_permissions',
  CREATE_SESSION: 'sms_create_session',
  SEND_SMS: 'sms_send',
  DELETE_SESSION: 'sms_delete_session',
  DELETE_MESSAGE: 'sms_delete_message',
  SET_DEFAULT_NUMBER: 'sms_set_default_number',
  UPDATE_CONVERSATION_CONTACT: 'sms_update_conversation_contact',
  MESSAGE_SEEN: 'sms_message_seen',
  MESSAGE_DELIVERED: 'sms_message_delivered',
  GET_MIGRATION_NUMBER: 'sms_get_migration_number',
} as const
export type SMSActions = (typeof SMSActions)[keyof typeof SMSActions]
