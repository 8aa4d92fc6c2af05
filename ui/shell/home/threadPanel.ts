// When the frame shows the open thread: beside the chats always, beside other screens where it leaves them room.
import { SidebarWidth } from '#ui/foundation/look/layout.ts'
import { store } from '#ui/state/store.ts'
import { NavigationTab } from '#ui/state/values.ts'

/** The navigation, a screen with a list beside it, and the panel. */
const ROOM_FOR_BOTH = 1100
/** A chat and its thread, each wide enough to read. */
const ROOM_FOR_CHAT_AND_THREAD = 600

export const showsThreadPanel = (windowWidth: number): boolean =>
  store.state.threads.threadPanelActive &&
  (store.state.activeNavigationTab === NavigationTab.CHAT || windowWidth >= ROOM_FOR_BOTH)

/** The thread takes the place of its chat, until it is closed or another chat is opened. */
export const isThreadAlone = (windowWidth: number): boolean =>
  showsThreadPanel(windowWidth) &&
  windowWidth - SidebarWidth.navigationSidebarWidth - store.state.leftSidebarWidth < ROOM_FOR_CHAT_AND_THREAD
