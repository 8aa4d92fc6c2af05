// On macOS our pages reach up to the window's top edge, so parts of them stand in for the title bar: they move the window,
// and leave room for its buttons.
import type { BrowserWindow } from 'electron'

export const MAC_TITLE_BAR = { titleBarStyle: 'hidden', trafficLightPosition: { x: 18, y: 18 } } as const

const drags = '{ -webkit-app-region: drag; user-select: none; }'
const staysUsable = '{ -webkit-app-region: no-drag; user-select: auto; }'

const mainStyle = `
.login-screen, .top-bar ${drags}
.login-screen :is(.main-content form, .main-content .forgotPassword, .main-content .account-actions, .locale-changer),
.top-bar :is(.agent-status-dropdown, .voice-strategies, .notifications-button, .dnd, .search-wrapper, .logo-wrapper),
.top-bar-button ${staysUsable}
.login-screen .login-header .logo { margin-left: 40px; }
.app-content > .nav { padding-top: 50px; }`

const dashboardStyle = `
.cc-lite-titlebar ${drags}
.cc-lite-titlebar * ${staysUsable}`

export const setupMacosTitleBar = (window: BrowserWindow): void => keepStyle(window, mainStyle)
export const setupCcliteMacosTitleBar = (window: BrowserWindow): void => keepStyle(window, dashboardStyle)

/** The style is there whenever the window has no title bar of its own, which it gets in full screen. */
function keepStyle(window: BrowserWindow, style: string): void {
  if (process.platform !== 'darwin') return
  const { webContents } = window
  let inserted: Promise<string> | undefined
  const insert = () => (inserted = webContents.insertCSS(style))
  webContents.on('did-finish-load', () => {
    if (!window.isFullScreen()) void insert()
  })
  window.on('leave-full-screen', () => void insert())
  window.on('enter-full-screen', () => {
    void inserted?.then((key) => webContents.removeInsertedCSS(key))
    inserted = undefined
  })
}
