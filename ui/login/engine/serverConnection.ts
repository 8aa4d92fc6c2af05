// Finds a server that answers: tries the candidates in order, and says which one is being tried.
import { t } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { SettingsStorageService } from '#ui/foundation/settingsStorageService.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { commit, dispatch, store } from '#ui/state/store.ts'
import { CvproxyManager } from '#ui/session/cvproxyManager.ts'
import { extractSrvHost, resolveHosts, type ConnectionCandidate } from '#ui/foundation/signIn/hosts.ts'
import { SocketState } from '#ui/state/session/socket.ts'

/**
 * True when a server answered; it is then the current one. Otherwise the link state holds the domain that was tried,
 * for the user to correct.
 * @param report told what to show while a server after the first is tried; null for nothing special
 * @param isWanted false once the user has cancelled
 */
export async function connectToServer(
  report: (progress: string | null) => void,
  isWanted: () => boolean,
): Promise<boolean> {
  const { serverIp } = store.state.socket
  const email = store.getters['socket/getDecodedUserEmail']
  commit('socket/SET_SRV_FAILED', false)
  commit('socket/SET_SRV_EXTRACTED_HOST', '')
  const candidates = await resolveHosts(serverIp, email)
  for (const [index, candidate] of candidates.entries()) {
    if (!isWanted()) return false
    if (candidate.isForeign && !(await isKnown(candidate, extractSrvHost(email)))) continue
    if (!isWanted()) return false
    report(describeAttempt(candidate, index, candidates.length))
    if (await connect(candidate)) {
      report(null)
      return true
    }
  }
  report(null)
  if (!isWanted()) return false
  commit('socket/SET_SERVER_IP', serverIp)
  commit('socket/SET_SRV_FAILED', true)
  commit('socket/SET_SRV_EXTRACTED_HOST', extractSrvHost(email))
  await dispatch('socket/setSocketState', SocketState.DISCONNECTED)
  return false
}

/** It would get the password, so the user has to know it. The answer holds for everybody who signs in here. */
async function isKnown({ host }: ConnectionCandidate, domain: string): Promise<boolean> {
  if (SettingsStorageService.isServerConfirmed(domain, host)) return true
  const isConfirmed = await useConfirmDialog().confirm({
    title: t('login.foreign-server'),
    description: t('login.foreign-server-question', { domain, host }),
    confirmLabel: t('login.login'),
    confirmVariant: 'warning',
  })
  if (isConfirmed) SettingsStorageService.confirmServer(domain, host)
  return isConfirmed
}

function describeAttempt({ isDirectFallback }: ConnectionCandidate, index: number, total: number) {
  if (index === 0) return null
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
