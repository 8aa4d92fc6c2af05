// Adds the engine and the store module of text messages to the page.
import { sendSMS, sendSMSToNumber } from '#ui/sms/engine/destinations.ts'
import { sms } from '#ui/sms/engine/sms.store.ts'
import { SmsAPI } from '#ui/sms/engine/smsApi.ts'
import { forgetAllUntaken } from '#ui/sms/engine/untaken.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import { addModule, commit, dispatcher } from '#ui/state/store.ts'

export const smsEngine = {
  ...SmsAPI,
  sendSMS,
  sendSMSToNumber,
  forgetAllUntaken,
  selectConversation: dispatcher('sms/selectConversation'),
  selectSmsTab: dispatcher('sms/selectSmsTab'),
  setSMSFooter: (smsFooter: string): void => commit('sms/SET_FIELDS', { smsFooter }),
}

addModule('sms', sms)
registerEngine('sms', smsEngine)
