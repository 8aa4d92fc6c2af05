// What happens when the sign-in view opens: the administrator's settings are applied, and it is found out whether the
// page may sign in by itself.
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { pageStorage } from '#ui/foundation/pageStorage.ts'
import { phrase } from '#ui/foundation/texts/phrases.ts'
import { loginActor } from '#ui/login/engine/loginActor.ts'
import { applyMsiProvisioning } from '#ui/login/engine/provisioning.ts'
import { signInByEmail } from '#ui/login/engine/signIn.ts'
import {
  authToken,
  canSignInAgain,
  keptCredentials,
  ssoToken,
  wasInterrupted,
} from '#ui/login/engine/storedIdentity.ts'
import { LoginModes } from '#ui/session/identity/accounts.ts'
import { wasDisplacedByNewerSession } from '#ui/session/identity/reconnect.ts'
import { dispatch } from '#ui/state/store.ts'

/** True when the page may sign in with what it has stored. */
export async function welcome(ending: AbortSignal): Promise<boolean> {
  if (wasDisplacedByNewerSession())
    loginActor.send({ type: 'ERROR', message: phrase('login.signed-in-elsewhere') })
  const hasAuthToken = authToken() !== null
  const hasSsoToken = ssoToken() !== null
  const provisioned = await applyMsiProvisioning({ hasAuthToken, hasSsoToken })
  ending.throwIfAborted()
  if (provisioned) loginActor.send({ type: 'EDITION.PROVISIONED', edition: provisioned.edition })
  if (provisioned?.ssoLogin) loginActor.send({ type: 'MODE.SWITCH', mode: 'sso' })
  if (provisioned?.credentials) {
    await signInByEmail({ ...provisioned.credentials, agentNumber: '', agentPin: '' })
    return false
  }
  if (!hasAuthToken && !hasSsoToken) {
    pageStorage.removeItem('editions-data')
    await recallPassword(ending)
  }
  return canSignInAgain(loginActor.getSnapshot().context)
}

/**
 * Takes the password from the host for a session that was lost after its token had lapsed. A page that began with a
 * token doesn't know the password, but the host may keep it for the account.
 */
async function recallPassword(ending: AbortSignal): Promise<void> {
  const { context } = loginActor.getSnapshot()
  const { userAccount, loginMethod } = context
  if (!wasInterrupted(context) || !userAccount || loginMethod !== LoginModes.PASSWORD) return
  if (keptCredentials(context)) return
  const password = await desktopAPI?.getAccountPassword(userAccount.id).catch(() => '')
  ending.throwIfAborted()
  if (!password) return
  await dispatch('socket/storeUserEmail', userAccount.email)
  await dispatch('socket/storeUserPassword', password)
}
