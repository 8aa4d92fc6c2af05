// When a presence status ends that its user has chosen to keep for a while.
import { PresenceStatusDuration } from '#host/types/presence.ts'

const fixedMinutes: Readonly<Record<number, number>> = {
  [PresenceStatusDuration.ONE_HOUR]: 60,
  [PresenceStatusDuration.FOUR_HOURS]: 240,
  [PresenceStatusDuration.EIGHT_HOURS]: 480,
  [PresenceStatusDuration.TWELVE_HOURS]: 720,
  [PresenceStatusDuration.TWO_DAYS]: 2880,
  [PresenceStatusDuration.FIVE_DAYS]: 7200,
  // To the PBX, 0 is no end at all.
  [PresenceStatusDuration.ALWAYS]: 0,
}

/** Minutes until the status ends: today ends at 23:59, and this week on Sunday at 23:59. Undefined for what is no such choice. */
export function convertPresenceExpirationToMins(duration: number): number | undefined {
  const now = new Date()
  const leftToday = 24 * 60 - (now.getHours() * 60 + now.getMinutes())
  // In the last minute of a day, 0 would keep the status for ever.
  if (duration === PresenceStatusDuration.TODAY) return Math.max(1, leftToday - 1)
  // On a Sunday it is the week that begins: the day itself is the other choice.
  if (duration === PresenceStatusDuration.THIS_WEEK) return leftToday + (7 - now.getDay()) * 24 * 60 - 1
  return fixedMinutes[duration]
}
