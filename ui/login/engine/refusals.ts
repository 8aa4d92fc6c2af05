// What follows from each code with which the PBX refuses a login.
import { Branding } from '#ui/foundation/look/branding.ts'
import { phrase } from '#ui/foundation/texts/phrases.ts'
import { commit, store } from '#ui/state/store.ts'
import { CvproxyManager } from '#ui/session/cvproxyManager.ts'
import { getSSOErrorDescription } from '#ui/foundation/signIn/errorTexts.ts'
import {
  describeLoginFailure,
  isAgentError,
  ProxyRefusal,
  TFA_TOKEN_INVALID,
} from '#ui/login/engine/failures.ts'
import { loginActor } from '#ui/login/engine/loginActor.ts'
import { PROXY_TOKEN, TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'
import { AuthErrorType } from '#ui/session/login.wire.ts'
import { SocketState } from '#ui/state/session/socket.ts'
import { toast } from '#ui/kit/feedback/toast.ts'

/** The PBX has something to say that the user should also read above the form. */
const IMPORTANT_REFUSAL = 114
const SECOND_FACTOR_NOT_CONFIGURED = 188

/** The token that was sent is invalid or has expired, or belongs to a device that the PBX doesn't know. */
const tokenErrors = [191, 192, 193, 402, 403, 404]
const ssoErrors = [...tokenErrors, 194, 195, 196, 400, 401, 405, 406]

/**
 * Says whether the user has to set up a second factor first, in the PBX's self-care portal; undefined when this code
 * tells nothing about it.
 */
export function handleAuthError(code: number, message: string): boolean | undefined {
  if (code === AuthErrorType.FIRST_TIME) return undefined
  if (ssoErrors.includes(code)) {
    handleSSOAuthError(code)
    return undefined
  }
  if (isAgentError(code)) {
    // The login machine shows these; the link stays for another try on it.
    commit('socket/SET_SOCKET_STATE', SocketState.CONNECTED)
    return undefined
  }
  // It would spoil every later sign-in as well; without it the PBX asks for a code again.
  if (code === TFA_TOKEN_INVALID) TokenStorageService.removeAuthToken()
  // Without a password it is the token that is wrong.
  if (code === AuthErrorType.WRONG_EMAIL_OR_PASS && !store.state.socket.userPass) forgetRefusedToken()
  CvproxyManager.disconnect()
  loginActor.send({ type: 'ERROR', message: explain(code, message) })
  if (code === IMPORTANT_REFUSAL) {
    toast.error(message)
    return undefined
  }
  return code === SECOND_FACTOR_NOT_CONFIGURED
}

function explain(code: number, message: string): string {
  if (code === SECOND_FACTOR_NOT_CONFIGURED) return phrase('login.need-to-configure-tfa')
  if (code === AuthErrorType.EDITION_NOT_ALLOWED)
    return phrase('login.requested-edition-is-not-allowed', { brandName: Branding.APP_NAME })
  return message || describeLoginFailure(new ProxyRefusal(code))
}

/** It would be sent again with every sign-in, also with one by password. */
function forgetRefusedToken(): void {
  if (TokenStorageService.getSSOToken()) TokenStorageService.setSSOToken('')
  else TokenStorageService.removeItem(PROXY_TOKEN)
}

export function handleSSOAuthError(code: number): void {
  if (tokenErrors.includes(code) || code === AuthErrorType.WRONG_EMAIL_OR_PASS) forgetRefusedToken()
  CvproxyManager.disconnect()
  loginActor.send({ type: 'RESET' })
  loginActor.send({ type: 'ERROR', message: getSSOErrorDescription(code) })
}
