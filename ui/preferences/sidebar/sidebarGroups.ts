// The pages of the settings, in the order of the sidebar. One that the program doesn't have gets no link.
import type { MessageKey } from '#ui/foundation/internationalisation.ts'
import type { IconName } from '#ui/kit/icons/icons.ts'
import { hasRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames, type RouteConstant } from '#ui/state/routes/routeNames.ts'
import { store } from '#ui/state/store.ts'

export type SettingsScreen = Extract<RouteConstant, `PREFERENCES_${string}`>

interface SidebarLink {
  screen: SettingsScreen
  icon: IconName
  label: MessageKey
  isBeta?: true
  isShown?: () => boolean
}

interface SidebarGroup {
  title: MessageKey
  links: readonly SidebarLink[]
}

const groups: readonly SidebarGroup[] = [
  {
    title: 'preferences.general-settings',
    links: [
      { screen: 'PREFERENCES_PHONE', icon: 'phone', label: 'preferences.phone' },
      { screen: 'PREFERENCES_AUDIO', icon: 'volume-2', label: 'audio.audio' },
      { screen: 'PREFERENCES_ALERTS', icon: 'bell', label: 'preferences.alerts' },
      { screen: 'PREFERENCES_MODULES', icon: 'blocks', label: 'preferences.modules' },
      { screen: 'PREFERENCES_MEETING', icon: 'video', label: 'preferences.meeting' },
      { screen: 'PREFERENCES_CHAT', icon: 'message-square', label: 'preferences.chat' },
      { screen: 'PREFERENCES_CRM', icon: 'briefcase', label: 'preferences.crm' },
      { screen: 'PREFERENCES_APPEARANCE', icon: 'sun-moon', label: 'preferences.appearance' },
      { screen: 'PREFERENCES_MCP', icon: 'plug', label: 'preferences.mcp', isBeta: true },
      { screen: 'PREFERENCES_OTHER', icon: 'circle-ellipsis', label: 'common.other' },
    ],
  },
  {
    title: 'preferences.contact-center-settings',
    links: [
      {
        screen: 'PREFERENCES_WHATSAPP_TEMPLATES',
        icon: 'file-text',
        label: 'cc.whatsapp-templates.title',
        isShown: () => store.getters.isContactCenterEdition,
      },
    ],
  },
]

const isOffered = ({ screen, isShown }: SidebarLink) => hasRoute(RouteNames[screen]) && (isShown?.() ?? true)

export const offeredGroups = (): SidebarGroup[] =>
  groups
    .map(({ title, links }) => ({ title, links: links.filter(isOffered) }))
    .filter(({ links }) => links.length > 0)
