// A presence in words, and until when the user's own lasts.
import { d, t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { PresenceStatus } from '#ui/session/presence.wire.ts'
import { store } from '#ui/state/store.ts'

const words: Record<number, MessageKey> = {
  [PresenceStatus.IDLE]: 'presence.available',
  [PresenceStatus.BUSY]: 'presence.busy',
  [PresenceStatus.DND]: 'presence.dnd',
  [PresenceStatus.AFK]: 'presence.away',
  [PresenceStatus.OFFLINE]: 'common.offline',
  [PresenceStatus.ONCALL]: 'presence.oncall',
}

export function statusWord(status: number): string {
  const key = words[status]
  return key ? t(key) : ''
}

/** The time at which a status ends, with the date unless that is today. `expiry` is in seconds since the epoch. */
export function describeExpiry(expiry: number): string {
  const end = new Date(expiry * 1000)
  const isToday = end.toDateString() === new Date().toDateString()
  return isToday ? d(end, 'time') : `${d(end, 'shorter')} ${d(end, 'time')}`
}

function expiryNote(expiry: number): string {
  const note = `(${describeExpiry(expiry)})`
  return note.length > 20 ? `${note.slice(0, 14)}...(${d(expiry * 1000, 'time')})` : note
}

/** A presence with its expiry, which the PBX tells only for the user's own. */
export function statusTitle(extension: string): string {
  const { presence, my_expiry } = store.state.presence
  const status = presence.getByExtension(extension)?.status_icon
  if (status === undefined) return ''
  const isOwn = extension === store.state.currentUser.extension
  return `${statusWord(status)} ${isOwn && my_expiry ? expiryNote(my_expiry) : ''}`.trim()
}
