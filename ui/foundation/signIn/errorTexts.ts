// What to tell the user for the codes with which a sign-in or a permission fails.
import type { MessageKey } from '#ui/foundation/internationalisation.ts'
import { phrase } from '#ui/foundation/texts/phrases.ts'

type Texts<Code extends string | number> = Partial<Record<Code, readonly MessageKey[]>>

const AGAIN = 'login.please-log-in-again'
const INVALID_TOKEN = ['login.invalid-token', AGAIN] as const
const EXPIRED_TOKEN = ['login.sso-token-has-expired', AGAIN] as const
const DEVICE_NOT_FOUND = ['login.sso-device-not-found', AGAIN] as const
const SSO_NOT_ENABLED = ['login.sso-login-is-not-enabled'] as const
const SSO_ENFORCED = ['login.sso-login-is-enforced-by-the-administrator', 'login.log-in-via-sso'] as const

/** Codes of the client proxy, then those of the identity provider's return. */
const ssoErrors: Texts<number> = {
  191: INVALID_TOKEN,
  192: EXPIRED_TOKEN,
  193: DEVICE_NOT_FOUND,
  194: SSO_NOT_ENABLED,
  195: SSO_ENFORCED,
  196: ['login.sso-login-failed'],
  400: SSO_NOT_ENABLED,
  401: ['login.internal-server-error'],
  402: INVALID_TOKEN,
  403: EXPIRED_TOKEN,
  404: DEVICE_NOT_FOUND,
  405: ['login.sso-credentials-are-not-valid', AGAIN],
  406: SSO_ENFORCED,
}

export function getSSOErrorDescription(code: number): string {
  return phrase(ssoErrors[code] ?? ['login.unknown-error-occurred-while-performing-sso-auth', AGAIN])
}

const tfaErrors: Texts<number> = {
  184: ['login.code-does-not-match-please-try-again'],
  185: ['login.2-step-authorization-expired-please-verify-your-2fa-code-again'],
  197: ['login.login-error-time-not-in-sync'],
}

/** Empty for codes that need no words. */
export function getTFAErrorDescription(code: number): string {
  return phrase(tfaErrors[code] ?? [])
}

const agentErrors: Texts<number> = {
  175: ['login.agent-number-is-not-valid'],
  176: ['login.agent-pin-is-not-valid'],
  177: ['login.failed-to-check-agent-credentials'],
}

export function getCCAuthErrorDescription(
  code: number,
  otherwise: MessageKey = 'login.unknown-error-occurred-while-performing-cc-authentication',
): string {
  return phrase(agentErrors[code] ?? [otherwise])
}

/** Why a server's brand edition can't be had. */
export const ApiErrorType = {
  SERVER: 'SERVER_ERROR',
  NETWORK: 'NETWORK_ERROR',
  INVALID_DATA: 'INVALID_DATA_ERROR',
  UNKNOWN: 'UNKNOWN_ERROR',
} as const
export type ApiErrorType = (typeof ApiErrorType)[keyof typeof ApiErrorType]

const editionErrors: Texts<string> = {
  [ApiErrorType.INVALID_DATA]: ['login.edition-invalid-data'],
  [ApiErrorType.SERVER]: ['login.edition-server-error'],
  [ApiErrorType.NETWORK]: ['login.edition-network-error'],
}

export function getEditionErrorDescription(kind: string): string {
  return phrase(editionErrors[kind] ?? ['login.edition-unknown-error'])
}

const permissions: Texts<string> = {
  PermissionOnHold: ['meeting.permissions.on-hold'],
  PermissionDismissed: ['meeting.permissions.dismissed'],
  PermissionBlocked: ['meeting.permissions.blocked'],
  PermissionDevicesNotFound: ['meeting.permissions.devices-not-found'],
  PermissionAcceptedAudioVideo: ['meeting.permissions.accepted-audio-video'],
  PermissionAcceptedAudio: ['meeting.permissions.accepted-audio'],
  PermissionAcceptedScreenSharing: ['meeting.permissions.accepted-screen-sharing'],
  PermissionBlockedAudio: ['meeting.permissions.blocked-audio'],
  PermissionAudioOnHold: ['meeting.permissions.audio-on-hold'],
  PermissionAudioDismissed: ['meeting.permissions.audio-dismissed'],
  PermissionAudioDeviceNotFound: ['meeting.permissions.audio-device-not-found'],
  PermissionAcceptedVideo: ['meeting.permissions.accepted-video'],
  PermissionVideoOnHold: ['meeting.permissions.video-on-hold'],
  AudioVideoInUse: ['meeting.permissions.audio-video-in-use'],
  AudioInUse: ['meeting.permissions.audio-in-use'],
}

/** What became of the question for camera, microphone or screen. */
export function getPermissionErrorDescription(state: string): string {
  return phrase(permissions[state] ?? ['meeting.permissions.unknown-error'])
}
