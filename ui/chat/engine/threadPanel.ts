// When the frame shows the open thread: beside the chats always, beside other screens where it leaves them room.
import { SidebarWidth } from '#ui/foundation/look/layout.ts'
import { store } from '#ui/state/store.ts'
import { NavigationTab } from '#ui/state/values.ts'

/** The window's width that the navigation, a screen with a list beside it, and the panel need. */
const ROOM_FOR_BOTH = 1100
/** The width in which a chat and its thread are each wide enough to read. */
const ROOM_FOR_CHAT_AND_THREAD = 600

export const showsThreadPanel = (windowWidth: number): boolean =>
  store.state.threads.threadPanelActive &&
  (store.state.activeNavigationTab === NavigationTab.CHAT || windowWidth >= ROOM_FOR_BOTH)

/** Whether the thread takes the place of its chat for want of room, until it is closed or another chat is opened. */
export const isThreadAlone = (windowWidth: number): boolean =>
  showsThreadPanel(windowWidth) &&
  windowWidth - SidebarWidth.navigationSidebarWidth - store.state.leftSidebarWidth < ROOM_FOR_CHAT_AND_THREAD
