// When the frame shows the open thread: beside the chats always, beside other screens where it leaves them room.
import { store } from '#ui/state/store.ts'
import { NavigationTab } from '#ui/state/values.ts'

/** The navigation, a screen with a list beside it, and the panel. */
const ROOM_FOR_BOTH = 1100

export const showsThreadPanel = (windowWidth: number): boolean =>
  store.state.threads.threadPanelActive &&
  (store.state.activeNavigationTab === NavigationTab.CHAT || windowWidth >= ROOM_FOR_BOTH)
