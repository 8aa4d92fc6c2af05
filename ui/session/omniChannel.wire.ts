// The channels of a conversation with a customer, as the contact book, the CRMs and the contact centre name them.

export const OmniChannel = {
  UNKNOWN: 'unknown',
  VOICE: 'voice',
  LIVECHAT: 'livechat',
  SMS: 'sms',
  EMAIL: 'email',
  WHATSAPP: 'whatsapp',
  FACEBOOK: 'facebook',
} as const
export type OmniChannel = (typeof OmniChannel)[keyof typeof OmniChannel]
