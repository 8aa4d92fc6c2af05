// Holds the menus of the moment. They follow the language, and whether somebody is signed in.
import { Menu } from 'electron'
import { openFeedbackWindow } from '#host/customWindows/feedback.ts'
import { openLogViewerWindow } from '#host/customWindows/logViewer.ts'
import { state } from '#host/main/state.ts'
import type { Settings } from '#host/services/settings.ts'
import { buildContextMenu, buildMenu } from '#host/main/desktop/menuTemplates.ts'

/** The context menu of text fields. */
export let contextMenu: ReturnType<typeof buildContextMenu> | undefined

export const rebuildContextMenu = (): void => void (contextMenu = buildContextMenu())

export function rebuildMenu(settings: Settings): void {
  const menu = buildMenu({
    settings,
    updateManager: { isDisabled: state.areUpdatesDisabled },
    getMainWindow: () => state.mainWindow,
    isUserLoggedIn: state.isUserLoggedIn,
    onViewLogs: openLogViewerWindow,
    onSendFeedback: openFeedbackWindow,
  })
  Menu.setApplicationMenu(menu)
}
