// The pop-up in which the user says how long a status from the tray is to last, and what a custom one reads.
import { presenceImageName, type ChosenStatus } from '#host/customWindows/tray/pictures.ts'
import { state } from '#host/main/state.ts'
import { WindowPreferences } from '#host/main/windows/windowBounds.ts'
import { push } from '#host/main/windows/windows.ts'
import { windowManager } from '#host/services/popUps.ts'
import type { CustomWindowPresenceData } from '#host/types/customWindowApi.ts'
import { PRESENCE_WINDOW, PresenceStatus, PresenceStatusDuration } from '#host/types/presence.ts'
import { t, type TextKey } from '#host/services/i18n.ts'

const statusNames: Record<ChosenStatus, TextKey> = {
  [PresenceStatus.IDLE]: 'tray.available',
  [PresenceStatus.BUSY]: 'tray.busy',
  [PresenceStatus.DND]: 'tray.dnd',
  [PresenceStatus.AFK]: 'tray.away',
  [PresenceStatus.CUSTOM]: 'tray.custom-status',
}

/** The statuses that can stand under a message of the user's own. */
export const plainStatuses = [
  PresenceStatus.IDLE,
  PresenceStatus.BUSY,
  PresenceStatus.DND,
  PresenceStatus.AFK,
]

export const getPresenceStatusName = (status: ChosenStatus): string => t(statusNames[status])

const getStatusData = () =>
  plainStatuses.map((value) => ({
    value,
    text: getPresenceStatusName(value),
    imgPath: presenceImageName[value],
  }))

const getDurationData = () => [
  { value: PresenceStatusDuration.TODAY, text: t('presence.today') },
  { value: PresenceStatusDuration.ONE_HOUR, text: t('presence.hour', { count: 1 }) },
  { value: PresenceStatusDuration.FOUR_HOURS, text: t('presence.hour', { count: 4 }) },
  { value: PresenceStatusDuration.EIGHT_HOURS, text: t('presence.hour', { count: 8 }) },
  { value: PresenceStatusDuration.TWELVE_HOURS, text: t('presence.hour', { count: 12 }) },
  { value: PresenceStatusDuration.TWO_DAYS, text: t('presence.day', { count: 2 }) },
  { value: PresenceStatusDuration.FIVE_DAYS, text: t('presence.day', { count: 5 }) },
  { value: PresenceStatusDuration.THIS_WEEK, text: t('presence.this-week') },
  { value: PresenceStatusDuration.ALWAYS, text: t('presence.always') },
]

type Preselected = Pick<CustomWindowPresenceData, 'currentPresenceStatus' | 'currentDuration'>

export function openPresenceStatusMenu(
  presenceStatus: ChosenStatus,
  { currentPresenceStatus, currentDuration }: Preselected,
): Promise<void> {
  const status = presenceStatus === PresenceStatus.CUSTOM ? '' : `"${getPresenceStatusName(presenceStatus)}"`
  const presenceData: CustomWindowPresenceData = {
    durationTitle: t('presence.display-status-for', { status, escapeValue: false }),
    duration: getDurationData(),
    presenceStatus,
    statusTitle: t('presence.status'),
    statusData: getStatusData(),
    messageTitle: t('presence.message'),
    currentPresenceStatus,
    currentDuration,
    appTheme: state.theme === 'System Settings' ? '' : state.theme,
  }
  return windowManager.showWindow(
    {
      id: PRESENCE_WINDOW,
      role: 'presence',
      path: '/presence.html',
      width: WindowPreferences.PRESENCE_STATUS_WINDOW_WIDTH,
      height: WindowPreferences.PRESENCE_STATUS_WINDOW_HEIGHT,
    },
    (window) =>
      push(window, 'onPresenceStatusData', {
        title: t('presence.change-presence-status'),
        question: '',
        confirmationText: t('common.ok'),
        cancelText: t('index.cancel'),
        windowId: PRESENCE_WINDOW,
        presenceData,
      }),
  )
}
