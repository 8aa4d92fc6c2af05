// The user's own status: what can be chosen, for how long, and how the present one reads.
import { PresenceStatusDuration } from '#host/types/presence.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { convertPresenceExpirationToMins } from '#ui/foundation/time/presenceEnd.ts'
import { PresenceStatus } from '#ui/session/presence.wire.ts'
import { keepStatusDuration } from '#ui/session/presenceNotices.ts'
import { Status } from '#ui/session/records/presence.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { statusWord } from '#ui/widgets/avatar/presenceTexts.ts'

const MAX_LINE = 25

export const baseStatuses = [
  PresenceStatus.IDLE,
  PresenceStatus.BUSY,
  PresenceStatus.DND,
  PresenceStatus.AFK,
].map((sc) => new Status({ sc, sm: '' }))

export const getStatusMessage = (status: Status): string =>
  status.status_message || statusWord(status.status_code)

/** Each of the PBX's statuses goes right behind the base status of its code, or to the front. */
export function statusChoices(saved: readonly Status[]): Status[] {
  const choices = [...baseStatuses]
  for (const status of saved)
    choices.splice(choices.findIndex(({ status_code }) => status_code === status.status_code) + 1, 0, status)
  return choices
}

export const isSameStatus = (a: Status, b?: Status): boolean =>
  a.status_code === b?.status_code && a.status_message === b.status_message

export function durationOptions(): { value: number; label: string }[] {
  const hours = (n: number) => `${n} ${t('time.hour', n)}`
  const days = (n: number) => `${n} ${t('time.day', n)}`
  return [
    { value: PresenceStatusDuration.TODAY, label: t('time.today') },
    { value: PresenceStatusDuration.ONE_HOUR, label: hours(1) },
    { value: PresenceStatusDuration.FOUR_HOURS, label: hours(4) },
    { value: PresenceStatusDuration.EIGHT_HOURS, label: hours(8) },
    { value: PresenceStatusDuration.TWELVE_HOURS, label: hours(12) },
    { value: PresenceStatusDuration.TWO_DAYS, label: days(2) },
    { value: PresenceStatusDuration.FIVE_DAYS, label: days(5) },
    { value: PresenceStatusDuration.THIS_WEEK, label: t('presence.this-week') },
    { value: PresenceStatusDuration.ALWAYS, label: t('presence.always') },
  ]
}

/** The message and when it ends: in full, and cut to the room of the narrow menu. */
export function statusLine(message: string, until: string): { full: string; short: string } {
  const end = message && until ? ` (${until})` : ''
  const full = message + end
  if (full.length <= MAX_LINE) return { full, short: full }
  const room = end ? Math.max(0, MAX_LINE - until.length - 5) : MAX_LINE
  return { full, short: `${message.slice(0, room)}...${end}` }
}

export function applyStatus({ status_code, status_message }: Status, duration: number): void {
  emitter.emit(
    'change-status',
    { sc: status_code, sm: status_message },
    convertPresenceExpirationToMins(duration),
  )
  keepStatusDuration(duration)
}
