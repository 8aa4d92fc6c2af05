// Tells the user why something didn't go out.
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import type { SMSMessage } from '#ui/sms/records/sms.ts'
import { SMS_SERVER_DOWN, SmsApiErrorCodes, SMSMessageType, type SmsRefusal } from '#ui/sms/sms.wire.ts'
import { readableNumber } from '#ui/state/directory/phoneNumber.ts'
import { dispatch, store } from '#ui/state/store.ts'

/** The reason of a refusal, in words; empty where the server gave none. */
export function reasonOf({ error_code, message = '' }: SmsRefusal): string {
  if (error_code === SmsApiErrorCodes.SMS_NUMBER_NOT_ASSIGNED) return t('sms.error-number-not-assigned')
  return error_code === SMS_SERVER_DOWN ? t('sms.sms-server-not-connected') : message
}

/** Tells the user that something is still there, unless somebody else has deleted its conversation first. */
export function reportRefusedDeletion(refusal: SmsRefusal): void {
  if (refusal.error_code !== SmsApiErrorCodes.INVALID_SESSION_ID)
    toast.error(reasonOf(refusal) || t('chat.change-refused'))
}

/**
 * Tells the user that a message wasn't sent. In the open conversation a toast is enough. For another one the notice
 * stays, and leads there.
 */
export function reportFailedMessage({ type, session_id: sessionId }: SMSMessage, reason = ''): void {
  const isMms = type === SMSMessageType.MMS
  const conversation = store.getters['sms/getConversation'](sessionId)
  if (!conversation || sessionId === store.state.sms.selectedConversationId) {
    const title = t(isMms ? 'sms.failed-mms-message' : 'sms.failed-sms-message')
    toast.error(reason ? `${title}\n${t('common.reason')} ${reason}` : title)
    return
  }
  const text = t(isMms ? 'sms.mms-message-to-number-has-failed' : 'sms.sms-message-to-number-has-failed', {
    number: readableNumber(conversation.remote_number),
  })
  void dispatch('saveNotifications', [
    { display_message_code: type, display_message_text: text, data: { sessionId } },
  ])
}
