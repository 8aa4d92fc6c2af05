// `systemPreferences`: on macOS the permissions belong to the browser and to the system's own tools, which ask by themselves.
import type { SystemPreferences } from 'electron'

export const systemPreferences: Pick<
  SystemPreferences,
  'askForMediaAccess' | 'getMediaAccessStatus' | 'isTrustedAccessibilityClient'
> = {
  askForMediaAccess: () => Promise.resolve(true),
  getMediaAccessStatus: () => 'granted',
  isTrustedAccessibilityClient: () => true,
}
