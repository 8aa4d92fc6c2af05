// How wide the column of conversations is, and whether it is collapsed: by the user's choice, or for lack of room.
import { useEventListener, useTimeoutFn } from '@vueuse/core'
import { computed, ref, watch } from 'vue'
import { SidebarWidth } from '#ui/foundation/look/layout.ts'
import { SettingsStorageService as settings } from '#ui/foundation/settingsStorageService.ts'
import { session } from '#ui/state/session/session.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { NavigationTab } from '#ui/state/values.ts'

const ChatListModeEnum = { EXPANDED: 0, COLLAPSED: 1 } as const
export const ColumnWidth = { COLLAPSED: 80, MIN: 280, MAX: 500 } as const
const NARROW_WINDOW = 1250
const DEBOUNCE_TIME = 200

const modeOf = (isCollapsed: boolean) =>
  isCollapsed ? ChatListModeEnum.COLLAPSED : ChatListModeEnum.EXPANDED
const isNarrow = () => window.innerWidth <= NARROW_WINDOW

export function useSidebarColumn() {
  const userId = session.currentUserId
  const isSmsTab = computed(() => store.state.activeNavigationTab === NavigationTab.SMS)
  const collapsed = computed(() => store.state.conversationsCollapsed)
  const sidebarWidth = ref(
    settings.conversationsWidth(userId).get() || SidebarWidth.conversationsSidebarWidth,
  )

  /** Whether the user has chosen to collapse the column. */
  let chatCollapsed = false
  function choose(isCollapsed: boolean): void {
    chatCollapsed = isCollapsed
    settings.chatCollapsed(userId).set(modeOf(isCollapsed))
  }
  choose(
    Number(settings.chatCollapsed(userId).get() ?? settings.chatListMode(userId).get()) ===
      ChatListModeEnum.COLLAPSED,
  )

  function show(isCollapsed: boolean): void {
    void dispatch('setConversationsCollapsed', isCollapsed)
    settings.chatListMode(userId).set(modeOf(isCollapsed))
  }

  const handleResize = () => show(chatCollapsed || (isNarrow() && !isSmsTab.value))
  watch(isSmsTab, handleResize, { immediate: true })
  const { start: resizeSoon } = useTimeoutFn(handleResize, DEBOUNCE_TIME, { immediate: false })
  useEventListener('resize', () => resizeSoon())

  watch(
    () => (collapsed.value ? ColumnWidth.COLLAPSED : sidebarWidth.value),
    (width) => dispatch('setLeftSidebarWidth', width),
    { immediate: true },
  )

  /** Expands the column. In a narrow window that lasts only until the next resize. */
  function userExpand(): void {
    show(false)
    if (!isNarrow()) choose(false)
  }

  function userCollapse(): void {
    show(true)
    choose(true)
  }

  return {
    collapsed,
    sidebarWidth,
    userExpand,
    userCollapse,
    toggleCollapse: () => (collapsed.value ? userExpand() : userCollapse()),
    setSidebarWidth: (width: number) => settings.conversationsWidth(userId).set(width),
  }
}
