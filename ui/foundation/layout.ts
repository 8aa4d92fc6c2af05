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
