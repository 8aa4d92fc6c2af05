// When the voice screen unfolds its right column by itself.
import { watch, type Ref } from 'vue'
import { LayoutTypeEnum } from '#ui/foundation/look/layout.ts'
import { useContactCenterConfigStore } from '#ui/state/contactCenterConfig.ts'
import { VoiceTabSection } from '#ui/state/values.ts'

const CONF_RIGHT_CLOSED_KEY = 'voiceConferencesRightClosed'

export function openRightColumn(): void {
  const config = useContactCenterConfigStore()
  const kept = config.getSidebarState(LayoutTypeEnum.VOICE)
  config.setSidebarState(LayoutTypeEnum.VOICE, { ...kept, rightCollapsed: false })
}

/**
 * Opens the right column with the conferences, since they are put together from the directory there. If the user has closed it
 * there, it stays closed.
 */
export function useConferencesColumn(section: Ref<VoiceTabSection | undefined>): void {
  const config = useContactCenterConfigStore()
  const isOnConferences = () => section.value === VoiceTabSection.CONFERENCES
  watch(
    isOnConferences,
    (isThere) => isThere && sessionStorage.getItem(CONF_RIGHT_CLOSED_KEY) !== 'true' && openRightColumn(),
    { immediate: true },
  )
  watch(
    () => config.getSidebarState(LayoutTypeEnum.VOICE).rightCollapsed,
    (isCollapsed) => {
      if (!isOnConferences()) return
      if (isCollapsed) sessionStorage.setItem(CONF_RIGHT_CLOSED_KEY, 'true')
      else sessionStorage.removeItem(CONF_RIGHT_CLOSED_KEY)
    },
  )
}
