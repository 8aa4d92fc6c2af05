// The About window. The main window tells what it is to show, and later its own theme and language.
import { app, type BrowserWindowConstructorOptions } from 'electron'
import { getAppInfo } from '#host/main/appInfo.ts'
import { focusWindow } from '#host/main/windows/focusWindow.ts'
import { createPageWindow, loadPage } from '#host/main/windows/pageWindow.ts'
import { handle, passedOn } from '#host/main/requests.ts'
import { appIconDataUrl } from '#host/main/resources.ts'
import { push, windowOf } from '#host/main/windows/windows.ts'
import type { AboutData } from '#host/types/customWindowApi.ts'
import type { AboutRequestPayload } from '#host/types/windows.ts'

const PAGE = '/about.html'
const WIDTH = 830

/** On macOS and Windows the page reaches up into the title bar; elsewhere the window has the system's. */
const titleBars: Partial<Record<NodeJS.Platform, BrowserWindowConstructorOptions>> = {
  darwin: { titleBarStyle: 'hidden', trafficLightPosition: { x: 12, y: 16 } },
  win32: { titleBarStyle: 'hidden', titleBarOverlay: true },
}

class AboutWindowManager {
  /** What the window shows, kept for a page that is still loading. */
  #data: AboutData | undefined

  openOrFocus(payload: AboutRequestPayload): void {
    this.#data = { ...payload, desktopAppInfo: getAppInfo(), logoDataUrl: appIconDataUrl() }
    const height = payload.corvaneInfo ? 630 : 435
    const open = windowOf('about')
    if (open) {
      // Unlike `setSize`, this also shrinks a window that the user can't resize.
      open.setBounds({ width: WIDTH, height })
      this.#sendData()
      focusWindow(open)
      return
    }
    const window = createPageWindow('about', {
      width: WIDTH,
      height,
      resizable: false,
      show: false,
      ...titleBars[process.platform],
      webPreferences: { devTools: !app.isPackaged },
    })
    window.once('ready-to-show', () => window.show())
    loadPage(window, PAGE, () => this.#sendData())
  }

  sendTheme(theme: string): void {
    push(windowOf('about'), 'onThemeChanged', theme)
  }

  sendLanguage(language: string): void {
    push(windowOf('about'), 'onLanguageChanged', language)
  }

  closeWindow(): void {
    windowOf('about')?.close()
  }

  #sendData(): void {
    if (this.#data) push(windowOf('about'), 'onAboutData', this.#data)
  }
}

export const aboutWindowManager = new AboutWindowManager()

export function setupAbout(): void {
  handle('closeAbout', { from: ['main'], args: [] }, () => aboutWindowManager.closeWindow())
  handle('openAbout', { from: ['main'], args: [passedOn<AboutRequestPayload>()] }, ([payload]) =>
    aboutWindowManager.openOrFocus(payload),
  )
}
