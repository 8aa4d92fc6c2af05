// What the user may do with text messages, and the numbers that they send from.
import { currentLink } from '#ui/session/link/link.ts'
import { syncConversations } from '#ui/sms/engine/conversations.ts'
import { isPbx81OrNewer } from '#ui/sms/engine/numbers.ts'
import { ask, tell } from '#ui/sms/engine/requests.ts'
import { SMSActions, SMSActivationStatus, type SmsDid, type SmsServerEvents } from '#ui/sms/sms.wire.ts'
import { loadPhoneNumberFormats } from '#ui/state/directory/phoneNumber.ts'
import { commit, store } from '#ui/state/store.ts'

/** Asks what the user may do. The answer starts everything else, such as the synchronisation of the conversations. */
export function requestPermissions(): void {
  ask(
    SMSActions.GET_PERMISSIONS,
    {},
    {
      async answered({ permissions, sms_number, numbers }) {
        const link = currentLink()
        // Numbers are checked without waiting, so nothing offers SMS before their rules are there.
        if (permissions !== SMSActivationStatus.DISABLED) await loadPhoneNumberFormats()
        if (link !== currentLink()) return
        commit('sms/SET_FIELDS', { smsPermission: permissions })
        if (sms_number) commit('sms/SET_FIELDS', { smsNumber: sms_number, defaultSmsDid: sms_number })
        setDids(numbers, sms_number)
        if (store.getters['sms/isSMSEnabled']) await syncConversations()
      },
    },
  )
}

export function handleSmsConfigurationFlags({ config }: SmsServerEvents['sms_event_config']): void {
  const { feature_flags, number, numbers } = config
  commit('sms/SET_FIELDS', { configurationFlags: feature_flags ?? {}, defaultSmsDid: number ?? '' })
  setDids(numbers, number)
}

/** Takes the user's sending numbers. An older PBX knows one number for each user, and sends no list. */
function setDids(numbers: SmsDid[] | undefined, number: string | undefined): void {
  if (numbers) commit('sms/SET_SMS_DIDS', numbers)
  else if (!isPbx81OrNewer()) commit('sms/SET_SMS_DIDS', number ? [{ number }] : [])
}

export function setDefaultDid(number: string): void {
  commit('sms/SET_FIELDS', { defaultSmsDid: number })
  tell(SMSActions.SET_DEFAULT_NUMBER, { local_number: number })
}
