// What runs as long as somebody is signed in. A job is a composable: it starts with `Home` and cleans up with its scope,
// since every lost link ends with a new `Home`. A new one is a line here.
import { useCallingDevice } from '#ui/calls/engine/devices/callingDevice.ts'
import { useChatReopening } from '#ui/chat/conversations/reopening.ts'
import { useClickToDial } from '#ui/clickToDial/useClickToDial.ts'
import { useCallStackFeed } from '#ui/shell/calls/callStackFeed.ts'
import { useChatNotifications } from '#ui/shell/home/chatNotifications.ts'
import { useDashboardFeed } from '#ui/shell/home/dashboardFeed.ts'
import { useDragTracking } from '#ui/widgets/files/dragTracking.ts'
import { useEmergencyPrompts } from '#ui/shell/home/emergencyPrompts.ts'
import { useHostFeed } from '#ui/shell/home/hostFeed.ts'
import { useRestStartUp } from '#ui/shell/home/restStartUp.ts'
import { useTabFocus } from '#ui/shell/home/tabFocus.ts'
import { useSessionToasts } from '#ui/shell/home/toasts.ts'
import { useTrayFeed } from '#ui/shell/home/trayFeed.ts'
import { useMeetingCalls } from '#ui/shell/meetings/calls.ts'
import { useUnreadSigns } from '#ui/shell/unread/unreadSigns.ts'
import { useUnreadThreads } from '#ui/shell/unread/unreadThreads.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { dispatch } from '#ui/state/store.ts'

export const homeJobs: readonly (() => void)[] = [
  () => void dispatch('preferences/init'),
  () => void dispatch('callhistory/loadLocalMissedCallsCount'),
  () => void engine('meetings').initialize(),
  useCallingDevice,
  useCallStackFeed,
  useChatNotifications,
  useChatReopening,
  useClickToDial,
  useDashboardFeed,
  useDragTracking,
  useEmergencyPrompts,
  useHostFeed,
  useMeetingCalls,
  useRestStartUp,
  useSessionToasts,
  useTabFocus,
  useTrayFeed,
  useUnreadSigns,
  useUnreadThreads,
]
