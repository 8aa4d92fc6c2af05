// The unread count on the main window's button in Windows' taskbar. The page draws it, in the system's accent colour.
import { nativeImage, systemPreferences, type BrowserWindow } from 'electron'
import { handle } from '#host/main/requests.ts'
import { push } from '#host/main/windows/windows.ts'
import { t } from '#host/services/i18n.ts'

const DEFAULT_ACCENT_COLOR = '#2f79b2'

function getAccentColor(): string {
  try {
    // The system names the colour by eight hexadecimal digits: red, green, blue and alpha.
    const digits = systemPreferences.getAccentColor()
    return digits ? `#${digits.slice(0, 6)}` : DEFAULT_ACCENT_COLOR
  } catch {
    return DEFAULT_ACCENT_COLOR
  }
}

export class TaskbarBadge {
  readonly #window: BrowserWindow

  constructor(window: BrowserWindow) {
    this.#window = window
    const tellColour = () => push(window, 'onAccentColorChanged', getAccentColor())
    handle('getAccentColor', { from: ['main'], args: [] }, getAccentColor)
    systemPreferences.on('accent-color-changed', tellColour)
    window.once('closed', () => systemPreferences.off('accent-color-changed', tellColour))
  }

  /** Shows the picture as the badge; without one the badge goes. */
  update(dataUrl = ''): void {
    if (this.#window.isDestroyed()) return
    if (dataUrl)
      this.#window.setOverlayIcon(nativeImage.createFromDataURL(dataUrl), t('index.unread-notifications'))
    else this.#window.setOverlayIcon(null, '')
  }
}
