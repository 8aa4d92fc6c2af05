// Asks the host to look for an update: every hour, from the menu, or because the user wants it now. The browser edition
// is always the newest, so there none of this does anything.
import type { QelmCustomRequestOptions } from '#host/types/updates.ts'
import { Branding } from '#ui/foundation/look/branding.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { i18n } from '#ui/foundation/internationalisation.ts'
import { store } from '#ui/state/store.ts'
import { useUpdateServiceStore } from '#ui/updates/engine/updateService.ts'

const DEFAULT_POLL_INTERVAL_MS = 60 * 60 * 1000

let polling: ReturnType<typeof setInterval> | undefined

function getQelmRequestOptions(): QelmCustomRequestOptions {
  const { corvaneInfo, currentUser } = store.state
  return {
    license: corvaneInfo?.license ?? '',
    tenant: corvaneInfo?.tenant_code ?? '',
    pbx_version: corvaneInfo?.version ?? '',
    brand: Branding.APP_EDITION ?? 0,
    email: currentUser.email,
    lang: i18n.locale.value,
  }
}

/** Looks for an update, unless one waits to be installed. */
export function triggerQelmUpdateCheck(): void {
  if (!useUpdateServiceStore().updateDownloaded) desktopAPI?.checkForUpdates(getQelmRequestOptions())
}

/** The user wants the update: what the check finds is downloaded at once. */
export function requestUpdate(): void {
  if (!desktopAPI) return
  useUpdateServiceStore().setManualUpdateCheckPending(true)
  desktopAPI.checkForUpdates(getQelmRequestOptions())
}

export function startQelmUpdatePolling(intervalMs = DEFAULT_POLL_INTERVAL_MS): void {
  if (!desktopAPI || polling !== undefined) return
  triggerQelmUpdateCheck()
  polling = setInterval(triggerQelmUpdateCheck, intervalMs)
}

export function stopQelmUpdatePolling(): void {
  clearInterval(polling)
  polling = undefined
}
