// `systemPreferences`: on macOS the permissions belong to the browser and to the system's own tools, which ask by themselves.
import type { SystemPreferences } from 'electron'
import { EventEmitter } from 'node:events'

type Members =
  | 'askForMediaAccess'
  | 'getAccentColor'
  | 'getMediaAccessStatus'
  | 'isTrustedAccessibilityClient'

const members: Pick<SystemPreferences, Members> = {
  askForMediaAccess: () => Promise.resolve(true),
  /** Chromium doesn't tell the accent colour. */
  getAccentColor: () => '',
  getMediaAccessStatus: () => 'granted',
  isTrustedAccessibilityClient: () => true,
}

export const systemPreferences = Object.assign(new EventEmitter(), members)
