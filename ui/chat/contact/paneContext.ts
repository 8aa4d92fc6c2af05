// What the conversation of a contact's pane gives way to.
export const ContactPaneContext = { NONE: 0, FILES: 2 } as const
export type ContactPaneContext = (typeof ContactPaneContext)[keyof typeof ContactPaneContext]
