// The page's one client of the PBX's SMS service: all that screens and the session can ask of it.
import { JSONParser } from '#ui/chat/records/jsonParser.ts'
import { hasForm, readErrorCode } from '#ui/foundation/forms.ts'
import { logger } from '#ui/foundation/logger.ts'
import { serverNow } from '#ui/foundation/time/serverNow.ts'
import { noteUnknown } from '#ui/session/routing/unknown.ts'
import { requestPermissions, setDefaultDid } from '#ui/sms/engine/account.ts'
import {
  createSession,
  deleteSession,
  setSelectedInternalContact,
  updateConversationContact,
} from '#ui/sms/engine/conversations.ts'
import { emitter } from '#ui/sms/engine/emitter.ts'
import { eventHandlers } from '#ui/sms/engine/events.ts'
import { eventForms, replyForm, replyForms } from '#ui/sms/engine/frames.ts'
import { fetchMoreMessages, getSessionMessages, syncMessages } from '#ui/sms/engine/history.ts'
import { takeReply, tell, type ReplyFrame } from '#ui/sms/engine/requests.ts'
import { deleteMessage, resendMessage, sendMessage } from '#ui/sms/engine/sending.ts'
import { inTurn } from '#ui/sms/engine/storage.ts'
import { SMS_SERVER_DOWN, SMSActions, type SmsServerEvents } from '#ui/sms/sms.wire.ts'
import { commit } from '#ui/state/store.ts'

const isReply = (frame: Record<string, unknown>): frame is Record<string, unknown> & ReplyFrame =>
  Object.hasOwn(replyForms, String(frame.action)) && hasForm(frame, replyForm)

const isKnown = (name: string): name is keyof SmsServerEvents => Object.hasOwn(eventHandlers, name)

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

  /** Reports that the user has seen the messages. The count of unread ones changes only with the server's event. */
  sendSeenReport(session_id: string): void {
    tell(SMSActions.MESSAGE_SEEN, { session_id, timestamp: serverNow() * 1e6 })
  },

  /** Takes a reply as text, since a first reading would have rounded the times of its messages. */
  handleCvpAction(text: string): void {
    const reply = readErrorCode(JSONParser.parseReply(text))
    if (!isReply(reply)) {
      noteUnknown('action', String(reply.action))
      return
    }
    if (reply.error_code === SMS_SERVER_DOWN)
      void inTurn(reply.action, () => commit('sms/SET_FIELDS', { smsServerConnected: false }))
    takeReply(reply)
  },

  handleCvpEvent(event: { event: string }): void {
    const { event: name } = event
    if (!isKnown(name)) noteUnknown('event', name)
    else if (hasForm(event, eventForms[name])) void inTurn(name, () => eventHandlers[name](event as never))
    else logger.cvproxy.warn('An event lacks what its name says', { event: name })
  },
}
