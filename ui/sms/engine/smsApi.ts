// The page's one client of the PBX's SMS service: all that screens and the session can ask of it.
import { JSONParser } from '#ui/chat/records/jsonParser.ts'
import { readErrorCode } from '#ui/foundation/forms.ts'
import { serverNow } from '#ui/foundation/time/serverNow.ts'
import { requestPermissions, setDefaultDid } from '#ui/sms/engine/account.ts'
import {
  createSession,
  deleteSession,
  setSelectedInternalContact,
  updateConversationContact,
} from '#ui/sms/engine/conversations.ts'
import { emitter } from '#ui/sms/engine/emitter.ts'
import { eventHandlers } from '#ui/sms/engine/events.ts'
import { fetchMoreMessages, getSessionMessages, syncMessages } from '#ui/sms/engine/history.ts'
import { takeReply, tell, type ReplyFrame } from '#ui/sms/engine/requests.ts'
import { deleteMessage, resendMessage, sendMessage } from '#ui/sms/engine/sending.ts'
import { inTurn } from '#ui/sms/engine/storage.ts'
import { SMS_SERVER_DOWN, SMSActions, type SmsServerEvents } from '#ui/sms/sms.wire.ts'
import { commit } from '#ui/state/store.ts'

const isHandled = (name: string): name is keyof SmsServerEvents => Object.hasOwn(eventHandlers, name)

export const SmsAPI = {
  emitter,
  requestPermissions,
  setDefaultDid,

  createSession,
  deleteSession,
  updateConversationContact,
  setSelectedInternalContact,

  syncMessages,
  getSessionMessages,
  fetchMoreMessages,
  sendMessage,
  resendMessage,
  deleteMessage,

  /** The count changes only with the server's event. */
  sendSeenReport(session_id: string): void {
    tell(SMSActions.MESSAGE_SEEN, { session_id, timestamp: serverNow() * 1e6 })
  },

  /** Takes a reply as its text: a first reading has rounded the times of its messages. */
  handleCvpAction(text: string): void {
    const reply = readErrorCode(JSONParser.parseReply(text)) as unknown as ReplyFrame
    if (reply.error_code === SMS_SERVER_DOWN)
      void inTurn(reply.action, () => commit('sms/SET_FIELDS', { smsServerConnected: false }))
    takeReply(reply)
  },

  handleCvpEvent(event: { event: string }): void {
    const { event: name } = event
    if (isHandled(name)) void inTurn(name, () => eventHandlers[name](event as never))
  },
}
