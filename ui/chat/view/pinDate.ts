// When a message was pinned, in words that hold on the given day.
import { d, t } from '#ui/foundation/internationalisation.ts'

export function pinDate(when: Date, now: Date): string {
  if (when.getFullYear() !== now.getFullYear()) return d(when, 'short')
  const isSince = (days: number) => when >= new Date(now.getFullYear(), now.getMonth(), now.getDate() - days)
  const time = d(when, 'time')
  if (isSince(0)) return t('presence.today-at', { time }, 1)
  if (isSince(1)) return t('presence.yesterday-at', { time }, 1)
  if (isSince(6)) return t('presence.on-weekday-at', { weekday: d(when, 'weekday'), time })
  return t('presence.on-date', { date: d(when, 'shorter') })
}
