// What the user reads when a step of the sign-in fails.
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { isRecord } from '#ui/foundation/checks.ts'
import { AuthErrorType } from '#ui/session/login.wire.ts'

/** A step that failed in a way that we have words for. */
export class LoginFailure extends Error {
  readonly key: MessageKey

  constructor(message: string, key: MessageKey) {
    super(message)
    this.key = key
  }
}

/** The PBX's code in what a step rejected with: a refused login's record, or the bare code of a refused code. */
export function failureCode(error: unknown): number | undefined {
  const code = isRecord(error) ? error.code : error
  return typeof code === 'number' ? code : undefined
}

const refusals: Partial<Record<number, MessageKey>> = {
  [AuthErrorType.WRONG_EMAIL_OR_PASS]: 'login.wrong-email-or-password',
  [AuthErrorType.AGENT_NUMBER_INVALID]: 'login.agent-number-is-not-valid',
  [AuthErrorType.AGENT_PIN_INVALID]: 'login.agent-pin-is-not-valid',
  [AuthErrorType.AGENT_CREDENTIALS_CHECK_FAILED]: 'login.failed-to-check-agent-credentials',
}

/** Never empty, so a sign-in that was given up can be told from one that was cancelled. */
export function describeLoginFailure(error: unknown): string {
  if (error instanceof LoginFailure) return t(error.key)
  const code = failureCode(error)
  if (code === undefined) return t('login.no-usable-answer')
  const key = refusals[code]
  if (key) return t(key)
  const message = isRecord(error) ? error.message : ''
  return typeof message === 'string' && message ? message : t('login.refused')
}

const verificationFailures: Partial<Record<number, MessageKey>> = {
  184: 'login.code-does-not-match-please-try-again',
  185: 'login.2-step-authorization-expired-please-verify-your-2fa-code-again',
  197: 'login.login-error-time-not-in-sync',
}

export function describeVerificationFailure(error: unknown): string {
  const code = failureCode(error)
  if (code === undefined) return t('login.no-usable-answer')
  return t(verificationFailures[code] ?? 'login.code-was-refused')
}
