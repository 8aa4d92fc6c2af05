// Remembers when the user last asked each colleague for attention, also over a restart, so that nobody is pestered.
import { SettingsStorageService } from '#ui/foundation/settingsStorageService.ts'

/** How long the user waits before they can ask the same colleague again, in milliseconds. */
const attentionExpireTime = 30_000

/**
 * Whether a request was sent a moment ago. One in the future doesn't count: if the clock was set back, it would lock
 * the user out for as long.
 */
const isRecent = (time: number) => Math.abs(Date.now() - time) < attentionExpireTime

export function setSentAttentionRequest(extension: string, userId: string): void {
  const sent = SettingsStorageService.sentAttentionRequests(userId).get()
  SettingsStorageService.sentAttentionRequests(userId).set(new Map(sent).set(extension, Date.now()))
}

function getSentAttentionRequestTime(extension: string, userId: string): number | null {
  return SettingsStorageService.sentAttentionRequests(userId).get().get(extension) ?? null
}

export const wasAskedRecently = (extension: string, userId: string): boolean =>
  isRecent(getSentAttentionRequestTime(extension, userId) ?? 0)

export function removeExpiredAttentionRequests(userId: string): void {
  const sent = [...SettingsStorageService.sentAttentionRequests(userId).get()]
  SettingsStorageService.sentAttentionRequests(userId).set(new Map(sent.filter(([, time]) => isRecent(time))))
}
