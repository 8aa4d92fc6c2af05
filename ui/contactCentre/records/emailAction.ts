// What an agent does with a mail.

export const EmailActionEnum = { REPLY: 'reply', REPLY_ALL: 'replyAll', FORWARD: 'forward' } as const
export type EmailActionEnum = (typeof EmailActionEnum)[keyof typeof EmailActionEnum]
