// What a contact's pane shows in place of the conversation.
export const ContactPaneContext = { NONE: 0, FILES: 2 } as const
export type ContactPaneContext = (typeof ContactPaneContext)[keyof typeof ContactPaneContext]
