// The program's icon beside the clock. While it is there, closing the main window only hides it.
import { app, Menu, nativeTheme, Tray } from 'electron'
import { focusWindow } from '#host/main/focusWindow.ts'
import { brandPicture } from '#host/main/resources.ts'
import { state } from '#host/main/state.ts'
import { t } from '#host/utils/i18n.ts'

let tray: Tray | undefined

export const hasTray = (): boolean => tray !== undefined

const showMainWindow = () => focusWindow(state.mainWindow)

export function createTray(): void {
  // The name tells the colour of the picture: the light one is for dark surroundings.
  const colour = process.platform === 'linux' || nativeTheme.shouldUseDarkColors ? 'light' : 'dark'
  tray = new Tray(brandPicture(`app/tray/${colour}/16/online.png`))
  tray.setToolTip(app.name)
  if (process.platform !== 'darwin') tray.on('click', showMainWindow)
  updateTrayMenu()
}

/** After a change of the language. */
export function updateTrayMenu(): void {
  tray?.setContextMenu(
    Menu.buildFromTemplate([
      { label: t('tray.show'), click: showMainWindow },
      { label: t('tray.quit'), click: () => app.quit() },
    ]),
  )
}
