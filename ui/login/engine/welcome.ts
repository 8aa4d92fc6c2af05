// What happens when the sign-in view opens: the administrator's settings are applied, and it is found out whether the
// page may sign in by itself.
import { pageStorage } from '#ui/foundation/pageStorage.ts'
import { phrase } from '#ui/foundation/texts/phrases.ts'
import { loginActor } from '#ui/login/engine/loginActor.ts'
import { applyMsiProvisioning } from '#ui/login/engine/provisioning.ts'
import { signInByEmail } from '#ui/login/engine/signIn.ts'
import { authToken, canSignInAgain, ssoToken } from '#ui/login/engine/storedIdentity.ts'
import { wasDisplacedByNewerSession } from '#ui/session/identity/reconnect.ts'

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
  if (!hasAuthToken && !hasSsoToken) pageStorage.removeItem('editions-data')
  return canSignInAgain(loginActor.getSnapshot().context)
}
