// The gate before the main window: whoever hasn't accepted the end-user agreement in its present words does so, or quits.
import { app, dialog, type BrowserWindow } from 'electron'
import { createHash } from 'node:crypto'
import * as z from 'zod'
import { devSettings } from '#host/main/devSettings.ts'
import { createPageWindow, loadPage } from '#host/main/windows/pageWindow.ts'
import { handle } from '#host/main/requests.ts'
import { state } from '#host/main/state.ts'
import { WindowPreferences } from '#host/main/windows/windowBounds.ts'
import { push } from '#host/main/windows/windows.ts'
import { log } from '#host/services/log/log.ts'
import type { Settings } from '#host/services/settings.ts'
import { build } from '#host/brand/build.ts'
import { escapeMarkup, t } from '#host/services/i18n.ts'

/** The agreement's text. The build fixes it, so that nobody gets past the gate by emptying a variable. */
const getEulaContent = (): string => build.eula || (devSettings.eula ?? '')

/** Double asterisks mark bold passages; of the line ends, only those of paragraphs and before list items stay. */
export const formatEulaContent = (text: string): string =>
  escapeMarkup(text.replaceAll('\r\n', '\n'))
    .replace(/\*\*(.*?)\*\*/gs, (_, passage: string) => `<b>${passage.replaceAll('\n', ' ')}</b>`)
    .replace(/\n{2,}/g, '<br><br>')
    .replace(/\n(?=\s*[\d•(])/g, '<br>')
    .replaceAll('\n', ' ')

export class EulaManager {
  /** Whether the gate is handing over to the main window, so that for a moment no window is open. */
  isTransitioning = false

  /** Asks for the agreement where that is still needed. Never resolves for a user who declines. */
  async showIfNeeded(settings: Settings): Promise<void> {
    // On Windows the installer has asked.
    if (process.platform === 'win32') return
    const text = getEulaContent()
    if (!text) {
      log.warn('EULA content not found, skipping EULA check.')
      return
    }
    const hash = createHash('sha256').update(text).digest('hex')
    if (settings.get('eula.acceptedHash') === hash) return

    const window = openAgreement(text)
    await untilAccepted()
    settings.set('eula.acceptedHash', hash)
    // A write that fails is logged, and the next start asks again.
    await settings.saved
    this.isTransitioning = true
    window.destroy()
  }
}

export const eulaManager = new EulaManager()

function openAgreement(text: string): BrowserWindow {
  const window = createPageWindow('eula', {
    width: WindowPreferences.EULA_WINDOW_WIDTH,
    height: WindowPreferences.EULA_WINDOW_HEIGHT,
    show: false,
    ...(process.platform === 'darwin' && { titleBarStyle: 'hidden' }),
    webPreferences: { devTools: !app.isPackaged },
  })
  window.once('ready-to-show', () => window.show())
  window.on('close', (event) => {
    if (state.appQuitting) return
    event.preventDefault()
    askToQuit(window).catch((error: unknown) => log.error('The question failed:', error))
  })
  loadPage(window, '/eula.html', () =>
    push(window, 'onEulaData', {
      appName: app.name,
      content: formatEulaContent(text),
      titleText: t('eula.title'),
      subtitleText: t('eula.subtitle'),
      acceptText: t('eula.accept'),
      declineText: t('eula.decline'),
      scrollHintText: t('eula.scroll-hint'),
    }),
  )
  return window
}

function untilAccepted(): Promise<void> {
  let isAnswered = false
  return new Promise((resolve) =>
    handle('sendEulaResponse', { from: ['eula'], args: [z.boolean()] }, ([accepted]) => {
      if (isAnswered) return
      isAnswered = true
      if (accepted) resolve()
      else app.quit()
    }),
  )
}

async function askToQuit(window: BrowserWindow): Promise<void> {
  const { response } = await dialog.showMessageBox(window, {
    type: 'question',
    message: t('eula.must-accept', { appName: app.name, escapeValue: false }),
    buttons: [t('index.cancel'), t('eula.decline-and-quit')],
    defaultId: 0,
    cancelId: 0,
  })
  if (response === 1) app.quit()
}
