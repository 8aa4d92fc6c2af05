// What the page of a group shows above its chat.
export const GroupChatContext = { NONE: 0, PARTICIPANTS: 1, ADDUSER: 3, TRANSFER_ADMIN: 4 } as const
export type GroupChatContext = (typeof GroupChatContext)[keyof typeof GroupChatContext]
