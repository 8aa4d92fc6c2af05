// Opens a dashboard in a window of its own, in a browser in a tab.
import type { DashboardWindowType } from '#host/types/windows.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { logger } from '#ui/foundation/logger.ts'
import { pageFacts } from '#ui/kit/pageFacts.ts'

let isOpening = false

/**
 * Opens a dashboard's window. One that is open already only comes to the front.
 * @param query what the dashboard shows, as its address has it
 */
export async function openDashboardWindow(
  kind: DashboardWindowType,
  query: Record<string, string | undefined> = {},
): Promise<void> {
  // A double click would open two.
  if (isOpening) return
  isOpening = true
  const userId = pageFacts.userId()
  const values = Object.entries(query).filter((entry): entry is [string, string] => entry[1] !== undefined)
  try {
    if (desktopAPI) await desktopAPI.openDashboardWindow(kind, userId, String(new URLSearchParams(values)))
    else {
      const place = kind.startsWith('wallboard') ? 'wallboard' : kind
      open(
        `/dashboards/${place}?${new URLSearchParams([...values, ['userId', userId]])}`,
        '_blank',
        'noopener',
      )
    }
  } catch (error) {
    logger.omni.error('Failed to open dashboard window', { error: String(error) })
  } finally {
    isOpening = false
  }
}
