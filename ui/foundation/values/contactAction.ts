// What choosing a colleague in the search does.

export const ContactAction = { CALL: 'call', CHAT: 'chat', SMS: 'sms', MEETING: 'meeting' } as const
export type ContactAction = (typeof ContactAction)[keyof typeof ContactAction]
