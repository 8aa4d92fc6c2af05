// Says in words all that is known of where a colleague is. It is called when the tooltip shows, so its times are of
// that moment.
import { t, tLabel, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { serverNow } from '#ui/foundation/time/serverNow.ts'
import type { Contact } from '#ui/state/directory/contact.ts'
import { store } from '#ui/state/store.ts'
import { PhoneInfoStatus } from '#ui/state/values.ts'

const phoneStates: Partial<Record<number, MessageKey>> = {
  [PhoneInfoStatus.UNKNOWN]: 'presence.not-registered',
  [PhoneInfoStatus.UNAVAILABLE]: 'presence.not-registered',
  [PhoneInfoStatus.IDLE]: 'presence.idle',
  [PhoneInfoStatus.RINGING]: 'presence.ringing',
  [PhoneInfoStatus.IN_USE]: 'presence.oncall',
  [PhoneInfoStatus.BUSY]: 'presence.oncall',
  [PhoneInfoStatus.IN_USE_AND_RINGING]: 'presence.oncall',
  [PhoneInfoStatus.ON_HOLD]: 'presence.oncall',
  [PhoneInfoStatus.IN_USE_AND_ON_HOLD]: 'presence.oncall',
}

export function presenceTooltip({ extension, dnd, hint }: Contact, now = new Date(serverNow())): string {
  const presence = store.state.presence.presence.getByExtension(extension)
  if (!presence) return ''
  const phone = dnd ? 'DND' : t(phoneStates[hint] ?? 'presence.unknown')
  const whereabouts = presence.getPresenceInfo(now) + presence.getAwayFromDesktopInfo(now)
  return `${whereabouts}${presence.statusInfo}\n${tLabel('presence.phone-status')} ${phone}`
}
