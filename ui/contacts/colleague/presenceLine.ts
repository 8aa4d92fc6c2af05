// The line under a colleague's name: where they are signed in or when they were last seen, and their status.
import { t } from '#ui/foundation/internationalisation.ts'
import { PresenceStatus } from '#ui/session/presence.wire.ts'
import type { Presence } from '#ui/session/records/presence.ts'

function onlineLine(presence: Presence, status: string): string {
  const { desktop_status: desktop, mobile_status: mobile, web_status: web } = presence
  const isAway = desktop > 1
  const statusSaysSo = presence.status_code === PresenceStatus.AFK && !presence.status_message
  if (isAway && !mobile && !web && !statusSaysSo) return t('presence.away-from-desktop')
  if (!desktop && mobile !== 1 && web !== 1) return ''
  const devices = t('presence.online-on-devices', { devices: presence.devicesCommaSeparated })
  return isAway && !status ? `${devices} (${t('presence.away-from-desktop')})` : devices
}

export function presenceLine(presence: Presence | undefined, now: Date): string {
  if (!presence) return ''
  const status = presence.statusMsg === t('presence.available') ? '' : (presence.statusMsg ?? '')
  const line = presence.online_status === 1 ? onlineLine(presence, status) : presence.getLastSeenInfo(now)
  return status ? `${line} (${status})` : line
}
