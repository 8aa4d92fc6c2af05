// Finds a server that answers: tries the candidates in order, and says which one is being tried.
import { t } from '#ui/foundation/internationalisation.ts'
import { phrase } from '#ui/foundation/texts/phrases.ts'
import { logger } from '#ui/foundation/logger.ts'
import { SettingsStorageService } from '#ui/foundation/settingsStorageService.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { commit, store } from '#ui/state/store.ts'
import { LoginFailure } from '#ui/login/engine/failures.ts'
import { loginActor } from '#ui/login/engine/loginActor.ts'
import { CvproxyManager } from '#ui/session/cvproxyManager.ts'
import { extractSrvHost, resolveHosts, type ConnectionCandidate } from '#ui/foundation/signIn/hosts.ts'

/**
 * Resolves when a server has answered; it is then the current one. When none does, the link state holds the domain that
 * was tried, for the user to correct.
 */
export async function connectToServer(ending: AbortSignal): Promise<void> {
  const { serverIp } = store.state.socket
  const email = store.getters['socket/getDecodedUserEmail']
  const domain = extractSrvHost(email)
  commit('socket/SET_SRV_FAILED', false)
  commit('socket/SET_SRV_EXTRACTED_HOST', '')
  const candidates = await resolveHosts(serverIp, email)
  for (const [index, candidate] of candidates.entries()) {
    ending.throwIfAborted()
    if (candidate.isForeign && !(await isKnown(candidate, domain))) continue
    ending.throwIfAborted()
    loginActor.send({ type: 'LOGIN.PROGRESS', text: describeAttempt(candidate, index, candidates.length) })
    if (await connect(candidate)) return
  }
  ending.throwIfAborted()
  commit('socket/SET_SERVER_IP', serverIp)
  commit('socket/SET_SRV_FAILED', true)
  commit('socket/SET_SRV_EXTRACTED_HOST', domain)
  const host = serverIp || domain
  const text = host
    ? phrase('login.unable-to-connect-to-the-server', { host })
    : phrase('login.email-has-no-domain')
  throw new LoginFailure('No server answers', text, 'server')
}

/**
 * Whether the user knows the server, which would get the password. The answer holds for everybody who signs in here.
 */
async function isKnown({ host }: ConnectionCandidate, domain: string): Promise<boolean> {
  if (SettingsStorageService.serverConfirmed(domain, host).get()) return true
  const isConfirmed = await useConfirmDialog().confirm({
    title: t('login.foreign-server'),
    description: t('login.foreign-server-question', { domain, host }),
    confirmLabel: t('login.login'),
    confirmVariant: 'warning',
  })
  if (isConfirmed) SettingsStorageService.serverConfirmed(domain, host).set(true)
  return isConfirmed
}

function describeAttempt({ isDirectFallback }: ConnectionCandidate, index: number, total: number): string {
  if (index === 0) return ''
  if (isDirectFallback) return t('login.trying-direct-connection')
  return t('login.trying-backup-server', { current: index + 1, total })
}

async function connect({ host, url }: ConnectionCandidate): Promise<boolean> {
  commit('socket/SET_SERVER_IP', host)
  try {
    await CvproxyManager.connectTo(url)
    CvproxyManager.setSocketEventHandlers()
    return true
  } catch (error) {
    logger.cvproxy.warn('[CONN] No connection', { host, error: String(error) })
    return false
  }
}
