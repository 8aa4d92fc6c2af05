// Dashboards that the user has taken out of the main window: one window for each kind, which keeps its place across runs.
import type { BrowserWindow } from 'electron'
import * as z from 'zod'
import { focusWindow } from '#host/main/windows/focusWindow.ts'
import { setupCcliteMacosTitleBar, slimTitleBar } from '#host/main/windows/macTitleBar.ts'
import { hasPage, pageAddress } from '#host/main/pages/pages.ts'
import { createPageWindow } from '#host/main/windows/pageWindow.ts'
import { handle } from '#host/main/requests.ts'
import { state } from '#host/main/state.ts'
import {
  getInitialWindowBounds,
  keepBounds,
  stepsOfProfile,
  WindowPreferences,
} from '#host/main/windows/windowBounds.ts'
import { pushToMain } from '#host/main/windows/windows.ts'
import type { Settings } from '#host/services/settings.ts'
import { dashboardTitles, getDashboardWindowConfig } from '#host/types/dashboards.ts'
import type { DashboardWindowType } from '#host/types/windows.ts'

const PAGE = '/dashboard.html'

const kinds = Object.keys(dashboardTitles) as DashboardWindowType[]

/**
 * How many steps a dashboard opens off the middle, so that it hides neither the main window nor another dashboard: one
 * that covers the main window looks as if the program had changed.
 */
const stepsOf = (kind: DashboardWindowType) =>
  (stepsOfProfile(state.profile, 4) + 1 + kinds.indexOf(kind)) % (kinds.length + 1)

const windows = new Map<DashboardWindowType, BrowserWindow>()

/** Opens a dashboard's window, or brings it to the front. Resolves when its page has loaded. */
export async function createDashboardWindow(
  settings: Settings,
  kind: DashboardWindowType,
  userId: string,
  tableQueryParams = '',
): Promise<void> {
  const open = windows.get(kind)
  if (open && !open.isDestroyed()) {
    focusWindow(open)
    return
  }
  const { frameName, settingsKey, title } = getDashboardWindowConfig(kind)
  const saved = settings.get(settingsKey)
  const { MAIN_WINDOW_MIN_WIDTH: minWidth, MAIN_WINDOW_MIN_HEIGHT: minHeight } = WindowPreferences
  const { width, height, ...place } = getInitialWindowBounds(saved, stepsOf(kind))
  const size = { width: width || minWidth, height: height || minHeight, minWidth, minHeight }
  const window = createPageWindow('dashboard', { ...place, ...size, title, ...slimTitleBar })
  // The window is noted before its page loads, or a double click would open two.
  windows.set(kind, window)
  window.once('closed', () => {
    if (windows.get(kind) === window) windows.delete(kind)
    pushToMain('onChildWindowClose', frameName)
  })
  setupCcliteMacosTitleBar(window)
  if (saved?.isFullScreen) window.setFullScreen(true)
  else if (saved?.isMaximized) window.maximize()
  keepBounds(window, (bounds) => settings.set(settingsKey, bounds))

  const query = new URLSearchParams({ windowType: kind, ...(userId && { userId }) })
  for (const [name, value] of new URLSearchParams(tableQueryParams)) query.set(name, value)
  try {
    await window.loadURL(pageAddress(`${PAGE}?${query.toString()}`))
  } catch (error) {
    if (window.isDestroyed()) return
    window.destroy()
    throw error
  }
}

export function closeDashboardWindows(): void {
  for (const window of windows.values()) if (!window.isDestroyed()) window.close()
}

export function setupDashboards(settings: Settings): void {
  if (!hasPage(PAGE)) return
  const kind = z.enum(kinds)
  handle(
    'openDashboardWindow',
    { from: ['main', 'dashboard'], args: [kind, z.string(), z.string().optional()] },
    (wish) => createDashboardWindow(settings, ...wish),
  )
  handle('closeDashboardWindow', { from: ['main', 'dashboard'], args: [kind] }, ([closed]) =>
    windows.get(closed)?.close(),
  )
}
