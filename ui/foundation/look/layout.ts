// Widths of the main window's columns, in pixels.

export const SidebarWidth = {
  navigationSidebarWidth: 64,
  conversationsSidebarWidth: 320,
  directorySidebarWidth: 300,
  /** The directory can be resized in windows wider than this. */
  minWidthForResizableDirectory: 1200,
  threadSidebarMinWidth: 320,
  threadSidebarMaxWidth: 640,
} as const

/** The kinds of page that stand in three columns. Each keeps its sidebars as the user left them. */
export const LayoutTypeEnum = { MESSAGING: 'messaging', VOICE: 'voice', EMAIL: 'email', SMS: 'sms' } as const
export type LayoutTypeEnum = (typeof LayoutTypeEnum)[keyof typeof LayoutTypeEnum]

export const BREAKPOINTS = { SM: 640 } as const

/** In a narrower window the sidebar folds away by itself. */
export const SIDEBAR_LEFT_THRESHOLD = BREAKPOINTS.SM
export const SIDEBAR_RIGHT_THRESHOLD = 900
