// Outgoing requests in the log, at its most verbose level, without what nobody but the PBX may read.
import { parseRecord } from '#ui/foundation/checks.ts'
import { VERIFY_OTP } from '#ui/session/login.wire.ts'
import { sanitizeLogMessage } from '#ui/foundation/log/sanitizeLogMessage.ts'
import { logger, LogLevel } from '#ui/foundation/logger.ts'
import { AccountActions } from '#ui/session/account.wire.ts'
import type { ProxyRequest } from '#ui/session/cvproxy.wire.ts'

/** The requests of a login. Whoever has all of them can decipher the login, so none is ever logged. */
const AUTH_ACTIONS: readonly string[] = ['auth', 'tfa_auth', 'sso_auth', 'get_nonce', VERIFY_OTP]

const HIDDEN = '**Content hidden**'

/**
 * The fields that must not be logged, by the action of their request. Digits that are typed into a call may be
 * somebody's code.
 */
const secrets: Partial<Record<string, string>> = {
  agent_login: 'pin',
  send_dtmf: 'digit',
  [AccountActions.SET_AVATAR]: 'content',
  cmd_update_call_subject: 'subject',
  cmd_update_call_notes: 'notes',
}

/** @param text the request as it is sent */
export function logRequest({ action }: ProxyRequest, text: string, isChatDisabled: boolean): void {
  if (AUTH_ACTIONS.includes(action) || !logger.cvproxy.isEnabled(LogLevel.DEBUG)) return
  const category = action.startsWith('chat_') && !isChatDisabled ? logger.chat : logger.cvproxy
  const secret = secrets[action]
  const line = sanitizeLogMessage(text)
  category.debug(`[OUT] ${secret ? JSON.stringify({ ...parseRecord(line), [secret]: HIDDEN }) : line}`)
}
