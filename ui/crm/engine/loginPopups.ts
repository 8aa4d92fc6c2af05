// The windows in which users sign in on a CRM's own page, and the news that they are done there.
import { isDesktop } from '#ui/foundation/desktop.ts'
import { Emitter } from '#ui/foundation/emitter.ts'
import { CRM_LOGIN_POPUP_NAME } from '#ui/foundation/system/environment.ts'
import { logger } from '#ui/foundation/logger.ts'

const POPUP_FEATURES = 'width=520,height=680,left=200,top=100,popup'

export const IntegrationManagerEvents = {
  LOGIN_POPUP_CLOSED: 'login_popup_closed',
  AUTH_STATUS_RECEIVED: 'auth_status_received',
  /** The service doesn't know the integration any more. */
  INTEGRATION_MISSING: 'integration_missing',
  /** The CRM doesn't know the user any more. */
  SIGN_IN_ENDED: 'sign_in_ended',
} as const

interface Events {
  login_popup_closed: [integrationId: string]
  auth_status_received: [integrationId: string, message: unknown]
  integration_missing: [integrationId: string]
  sign_in_ended: [integrationId: string]
}

export class LoginPopups {
  readonly emitter = new Emitter<Events>()
  /** The sign-in windows that are open; empty on the desktop, where they are the host's. */
  readonly #openedWindows = new Map<string, Window>()
  readonly #broadcastChannelsMap = new Map<string, BroadcastChannel>()

  /** Whether the integration's pop-up is open; it then comes to the front. */
  focusLoginPopup(integrationId: string): boolean {
    const popup = this.#openedWindows.get(integrationId)
    if (!popup || popup.closed) return false
    logger.crm.debug(`Focusing ${integrationId} login window.`)
    popup.focus()
    return true
  }

  /** Opens a blank window from the click's own handler, since browsers block what is opened later. */
  createLoginPopup(integrationId: string): Window | undefined {
    return this.focusLoginPopup(integrationId)
      ? undefined
      : this.openPopupWindow('about:blank', integrationId)
  }

  openLoginURLInNewWindow(url: string, integrationId: string, preOpenedWindow?: Window): void {
    if (!url || !integrationId) throw new Error('Missing parameter!')
    // The blank window has our origin, so a script in place of an address would run as the program.
    if (URL.parse(url)?.protocol !== 'https:') throw new Error('The sign-in page has no https address')
    if (preOpenedWindow && !preOpenedWindow.closed) {
      preOpenedWindow.location.href = url
      preOpenedWindow.focus()
    } else if (
      !this.focusLoginPopup(integrationId) &&
      !this.openPopupWindow(url, integrationId) &&
      !isDesktop
    )
      throw new Error('The browser has blocked the window')
  }

  openPopupWindow(url: string, integrationId: string): Window | undefined {
    const popup = window.open(url, `${CRM_LOGIN_POPUP_NAME}-${integrationId}`, POPUP_FEATURES) ?? undefined
    if (!popup) return undefined
    // Without this the CRM's page could lead the program's window to another address.
    popup.opener = null
    this.#openedWindows.set(integrationId, popup)
    return popup
  }

  handleWindowClosed(integrationId: string): void {
    this.closeLoginPopup()
    this.emitter.emit(IntegrationManagerEvents.LOGIN_POPUP_CLOSED, integrationId)
  }

  /** Closes the windows of all integrations. */
  closeLoginPopup(): void {
    for (const popup of this.#openedWindows.values()) popup.close()
    this.#openedWindows.clear()
  }

  saveBroadcastChannel(integrationId: string, channel: BroadcastChannel): void {
    this.removeBroadcastChannel(integrationId)
    this.#broadcastChannelsMap.set(integrationId, channel)
    channel.addEventListener('message', ({ data }) =>
      this.emitter.emit(IntegrationManagerEvents.AUTH_STATUS_RECEIVED, integrationId, data),
    )
  }

  removeBroadcastChannel(integrationId: string): void {
    this.#broadcastChannelsMap.get(integrationId)?.close()
    this.#broadcastChannelsMap.delete(integrationId)
  }

  clearState(): void {
    this.closeLoginPopup()
    for (const integrationId of this.#broadcastChannelsMap.keys()) this.removeBroadcastChannel(integrationId)
  }
}
