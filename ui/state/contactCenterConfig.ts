// How the user has left the sidebars of each kind of page. In memory only, until the sign-out.
import { defineStore } from 'pinia'
import type { LayoutTypeEnum } from '#ui/foundation/look/layout.ts'

export interface SidebarState {
  leftCollapsed: boolean
  rightCollapsed: boolean
  /** The user's last toggle opened the side, so a narrow window leaves it open. */
  leftManuallyExpanded: boolean
  rightManuallyExpanded: boolean
}

const bothOpen = (): SidebarState => ({
  leftCollapsed: false,
  rightCollapsed: false,
  leftManuallyExpanded: false,
  rightManuallyExpanded: false,
})

export const useContactCenterConfigStore = defineStore('contactCenterConfig', {
  ends: 'user',
  state: (): { sidebarStates: Record<LayoutTypeEnum, SidebarState> } => ({
    sidebarStates: { messaging: bothOpen(), voice: bothOpen(), email: bothOpen(), sms: bothOpen() },
  }),
  actions: {
    getSidebarState(layout: LayoutTypeEnum): SidebarState {
      return this.sidebarStates[layout]
    },
    setSidebarState(layout: LayoutTypeEnum, state: SidebarState) {
      this.sidebarStates[layout] = state
    },
  },
})
