// What the user is told when a call fails.
import type { SipRefusal } from '#ui/calls/engine/softphone/sipSession.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'

const PermissionState = {
  GRANTED: 'granted',
  DENIED: 'denied',
  RESTRICTED: 'restricted',
  PROMPT: 'prompt',
} as const

const CallErrorDescriptionMap = new Map<number | undefined, () => string>([
  [486, () => t('call.currently-unavailable')],
  [488, () => t('call.unsupported-codec-media-format-or-other-network-related-issue')],
])

/** Shows a notice that stays until the user closes it. */
export function showErrorToast(text: string): void {
  toast.error(text, { timeout: Infinity })
}

/** The ids of the notices, by whom the call was for. */
const failures = new Map<string, string>()

/**
 * Shows a notice that stays until the user closes it, or one of the two calls the other once more.
 * @param party whom the call was with; the notice names them, since the user may have called several people
 */
export function showCallFailed(party: string, reason: string): void {
  forgetFailure(party)
  const text = `${t('notifications.call-failed-title')}\n${reason}`
  failures.set(party, toast.error(text, { timeout: Infinity, about: party }))
}

export function forgetFailure(party: string): void {
  const id = failures.get(party)
  if (id) toast.dismiss(id)
  failures.delete(party)
}

export const getCallErrorDescription = ({ statusCode, reasonPhrase = '' }: SipRefusal): string =>
  CallErrorDescriptionMap.get(statusCode)?.() ?? reasonPhrase

/** The answer to a call that the caller's own side has ended, perhaps from another phone. */
const REQUEST_TERMINATED = 487

/** A redirection is no failure, and neither is that the callee has declined. */
export const isFailure = ({ statusCode = 500 }: SipRefusal): boolean =>
  statusCode >= 400 && statusCode < 600 && statusCode !== REQUEST_TERMINATED

async function isMicrophonePermissionDenied(): Promise<boolean> {
  try {
    const state = desktopAPI
      ? await desktopAPI.getMicrophoneAccessStatus()
      : (await navigator.permissions.query({ name: 'microphone' })).state
    return state === PermissionState.DENIED || state === PermissionState.RESTRICTED
  } catch {
    return false
  }
}

/** What a browser calls it when a microphone is missing, broken or in use by another program. */
const MICROPHONE_ERRORS = ['NotFoundError', 'NotReadableError', 'OverconstrainedError', 'AbortError']

/** A microphone that is missing may be forbidden: some systems hide them from a program that may not use them. */
export async function describeFailure({ name, message }: Pick<Error, 'name' | 'message'>): Promise<string> {
  const isDenied =
    name === 'NotAllowedError' || (name === 'NotFoundError' && (await isMicrophonePermissionDenied()))
  if (isDenied) return t('notifications.microphone-permission-denied')
  return MICROPHONE_ERRORS.includes(name) ? t('chat.mic-unavailable') : message
}
