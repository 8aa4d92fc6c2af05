// What a change of presence does beside showing: the notice that a colleague has signed in, and the tray's menu.
import { PresenceStatusDuration } from '#host/types/presence.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { logger } from '#ui/foundation/logger.ts'
import { pageStorage } from '#ui/foundation/pageStorage.ts'
import { store } from '#ui/state/store.ts'
import { engine } from '#ui/state/engines/engines.ts'
import type { PresenceEvent } from '#ui/session/presence.wire.ts'
import type { PresenceContainer } from '#ui/session/records/presence.ts'
import { session } from '#ui/state/session/session.ts'

/** @param presence as it was before the event */
export function showPresenceNotification(
  { info }: Pick<PresenceEvent, 'info'>,
  presence: PresenceContainer,
): void {
  if (!store.state.preferences.alerts.signedInNotification || info.ex === session.currentUserExt) return
  if (info.ds === 1 && presence.getByExtension(info.ex)?.desktop_status === 0)
    engine('notifications').notifyPresence(info.ex)
}

/** Tells the tray for how long the user has chosen the status, since its menu shows that. */
function tellStatusDuration(duration: number): void {
  desktopAPI?.sendDuration(duration).catch((error: unknown) => {
    logger.app.info('The tray does not show how long the status lasts', { error: String(error) })
  })
}

const durationKey = () => `presence-status-duration-${session.currentUserId}`

/** Stores for how long the user has chosen a status. The PBX doesn't remember that: it knows only when the status ends. */
export function keepStatusDuration(duration: number): void {
  pageStorage.setItem(durationKey(), String(duration))
  tellStatusDuration(duration)
}

const keptDuration = (): number => Number(pageStorage.getItem(durationKey())) || PresenceStatusDuration.TODAY

/** For how long the user has chosen the status. Once the status has ended, this is "today" again. */
export function currentStatusDuration(expiry: number): number {
  if (expiry === 0 && keptDuration() !== PresenceStatusDuration.ALWAYS) pageStorage.removeItem(durationKey())
  return keptDuration()
}

export function handleStatusDurationFromLocalStorage(expiry: number): void {
  tellStatusDuration(keptDuration())
  currentStatusDuration(expiry)
}
