// What the page says about the outcome of asking for a microphone, a camera or the screen.
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'

const keys = {
  PermissionAcceptedAudio: 'meeting.permissions.accepted-audio',
  AudioInUse: 'meeting.permissions.audio-in-use',
  PermissionAudioDeviceNotFound: 'meeting.permissions.audio-device-not-found',
  PermissionDismissed: 'meeting.permissions.dismissed',
  PermissionBlocked: 'meeting.permissions.blocked',
} as const satisfies Record<string, MessageKey>
export type PermissionState = keyof typeof keys

const texts = new Map<string, string>()

/** Translated once: what is stored of it is compared again later, when the language may be another. */
export function getPermissionErrorDescription(permissionState: string): string {
  const known = texts.get(permissionState)
  if (known !== undefined) return known
  const key = Object.hasOwn(keys, permissionState) ? keys[permissionState as PermissionState] : undefined
  const text = t(key ?? 'meeting.permissions.unknown-error')
  texts.set(permissionState, text)
  return text
}
