// Behind the sign-in views: prepares each login, tries again after a lost link, and hears what the PBX refuses.
import { computed, onScopeDispose, reactive, watch } from 'vue'
import { desktopAPI, isDesktop } from '#ui/foundation/desktop.ts'
import { phrase } from '#ui/foundation/texts/phrases.ts'
import { logger } from '#ui/foundation/logger.ts'
import { isCallInOtherTab } from '#ui/foundation/system/callInTab.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { CvproxyManager } from '#ui/session/cvproxyManager.ts'
import type { LoginModes } from '#ui/session/identity/accounts.ts'
import { setAppEdition } from '#ui/login/engine/brandEdition.ts'
import { hashAgentPIN } from '#ui/session/identity/deviceIdentity.ts'
import type { Edition } from '#ui/session/records/edition.ts'
import { isIpAddress } from '#ui/foundation/signIn/hosts.ts'
import { loginActor } from '#ui/login/engine/loginActor.ts'
import { RECONNECTABLE_LOGIN_STATES, TRANSIENT_LOGIN_STATES } from '#ui/login/engine/loginEvents.ts'
import { applyMsiProvisioning } from '#ui/login/engine/provisioning.ts'
import { endWindows } from '#ui/session/end/sessionEnd.ts'
import { allowSignIn, setDontReconnect, wasDisplacedByNewerSession } from '#ui/session/identity/reconnect.ts'
import { ReconnectBackoff } from '#ui/login/engine/reconnectBackoff.ts'
import { handleAuthError, handleSSOAuthError } from '#ui/login/engine/refusals.ts'
import { connectToServer } from '#ui/login/engine/serverConnection.ts'
import { AuthErrorType } from '#ui/session/login.wire.ts'
import {
  authToken,
  canSignInAgain,
  forgetKeptCredentials,
  keptCredentials,
  ssoToken,
  takeStoredToken,
} from '#ui/login/engine/storedIdentity.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'
import { NetworkEvents, networkMonitor } from '#ui/session/link/networkMonitor.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'

const BRAND_RETRY_DELAY = 5000

export interface EmailLogin {
  email: string
  password: string
  agentNumber: string
  /** As it was typed. */
  agentPin: string
}

export function useLoginController() {
  const state = reactive({
    /** The last attempt to reach a server failed. */
    isConnError: false,
    /** The PBX, or the lookup of its brand, refused the last login: trying again by ourselves won't help. */
    isAuthError: false,
    /** A login is being prepared: the server looked for, its brand asked for. */
    isLoggingIn: false,
    /** Which server is tried, while it isn't the first. */
    srvProgressText: null as string | null,
    formFieldEmpty: false,
    /** The user has to set up a second factor in the self-care portal. */
    tfaEnforce: false,
    /** The server that refused the last login; the form may name another by now. */
    refusingServer: '',
  })
  let provisionedEdition: Edition | null = null
  /** Counts the logins that were begun; only the latest goes on. */
  let latest = 0
  let brandRetry: ReturnType<typeof setTimeout> | undefined

  const backoff = new ReconnectBackoff(attemptReconnect)

  async function prepare(steps: (isWanted: () => boolean) => Promise<boolean>): Promise<boolean> {
    const own = ++latest
    const isWanted = () => own === latest
    clearTimeout(brandRetry)
    Object.assign(state, { isLoggingIn: true, isAuthError: false, isConnError: false, formFieldEmpty: false })
    try {
      return (await steps(isWanted)) && isWanted()
    } finally {
      if (isWanted()) state.isLoggingIn = false
    }
  }

  /** Without a known brand nobody can sign in, so the login is tried again until the PBX tells. */
  async function setEdition(tryAgain: () => Promise<void>): Promise<boolean> {
    const asked = latest
    if (await setAppEdition()) return true
    if (asked !== latest) return false
    state.isAuthError = true
    clearTimeout(brandRetry)
    brandRetry = setTimeout(() => void tryAgain(), BRAND_RETRY_DELAY)
    return false
  }

  async function connectSocket(isWanted: () => boolean): Promise<boolean> {
    const isConnected = await connectToServer((progress) => (state.srvProgressText = progress), isWanted)
    if (!isWanted()) return false
    state.isConnError = !isConnected
    if (!isConnected) return false
    state.isAuthError = !(await setAppEdition())
    if (state.isAuthError && isWanted()) CvproxyManager.disconnect()
    return !state.isAuthError
  }

  async function startLoginProcessViaEmail({ email, password, ...agent }: EmailLogin): Promise<void> {
    loginActor.send({ type: 'ERROR.CLEAR' })
    if (!email || !password) {
      Object.assign(state, { formFieldEmpty: true, isAuthError: false, isConnError: false })
      return
    }
    allowSignIn()
    backoff.reset()
    await submit(email, password, agent.agentNumber, await hashAgentPIN(agent.agentPin))
  }

  async function submit(
    email: string,
    password: string,
    agentNumber: string,
    agentPin: string,
    onUnreached?: () => void,
  ) {
    // A left-over token would sign in somebody else in place of the one who typed a password.
    if (loginActor.getSnapshot().matches('loggingInWithAnotherAccount')) TokenStorageService.removeAll()
    else TokenStorageService.setSSOToken('')
    const isReady = await prepare(async (isWanted) => {
      await dispatch('socket/storeUserEmail', email)
      await dispatch('socket/storeUserPassword', password)
      const findsServer = isDesktop && !isIpAddress(store.state.socket.serverIp)
      if (!findsServer) return setEdition(() => submit(email, password, agentNumber, agentPin, onUnreached))
      const isConnected = await connectSocket(isWanted)
      if (!isConnected && isWanted()) onUnreached?.()
      return isConnected
    })
    if (!isReady) return
    // The selected account says nothing about another one.
    const { value, context } = loginActor.getSnapshot()
    const known =
      value !== 'loggingInWithAnotherAccount' && context.userAccount?.id ? context.userAccount : null
    const edition = provisionedEdition ?? known?.edition ?? null
    loginActor.send({
      type: 'LOGIN.SUBMIT',
      email,
      password,
      remember: false,
      edition,
      agentNumber,
      agentPin,
    })
  }

  async function startLoginProcessViaToken(): Promise<void> {
    if (wasDisplacedByNewerSession()) return
    const isReady = await prepare(async () => {
      if (!keptCredentials()) {
        // They were typed for another sign-in, and would be sent in place of the token.
        await dispatch('socket/storeUserEmail', '')
        await dispatch('socket/storeUserPassword', '')
      }
      await takeStoredToken()
      return setEdition(startLoginProcessViaToken)
    })
    if (isReady) loginActor.send({ type: 'LOGIN.AUTH_TOKEN' })
  }

  /** With what there is: a token, or the credentials of the lost session once the token has expired. */
  async function signInAgain(): Promise<void> {
    if (authToken() ?? ssoToken()) return startLoginProcessViaToken()
    const credentials = keptCredentials()
    if (!credentials) return
    const agent = loginActor.getSnapshot().context.userAccount?.agent
    // Without a server the machine never hears of the attempt, so no transition of it schedules the next.
    await submit(credentials.email, credentials.password, agent?.number ?? '', agent?.pin ?? '', () =>
      backoff.schedule({ wasAnswered: false }),
    )
  }

  function attemptReconnect(details: { attempt: number; maxAttempts: number }): void {
    const { value } = loginActor.getSnapshot()
    const { attempt } = details
    const skip = (reason: string, data = {}) =>
      logger.cvproxy.debug(`[CONN] Reconnect attempt skipped, ${reason}`, { attempt, ...data })
    if (!RECONNECTABLE_LOGIN_STATES.includes(value) || state.isLoggingIn)
      skip('login state cannot accept retry', { state: value, isConnecting: state.isLoggingIn })
    else if (!canSignInAgain()) skip('no stored credentials')
    else if (!networkMonitor.isOnline) {
      skip('network offline')
      // Or the form would come, and take the rest of the user's sentence for a password.
      backoff.awaitNetwork()
    } else {
      logger.cvproxy.info('[CONN] Reconnect attempt firing', { ...details, fromState: value })
      void signInAgain()
    }
  }

  function handleNetworkOnline(): void {
    const previousAttempts = backoff.attemptsUsed
    logger.cvproxy.info('[CONN] Network online, starting reconnect sequence', { previousAttempts })
    backoff.reset()
    backoff.schedule()
  }

  function cancelLogin(): void {
    latest++
    clearTimeout(brandRetry)
    backoff.reset()
    setDontReconnect()
    endWindows()
    Object.assign(state, { isLoggingIn: false, srvProgressText: null })
    loginActor.send({ type: 'BACK' })
    CvproxyManager.disconnect()
  }

  function cancelSSOAuth(): void {
    loginActor.send({ type: 'LOGIN.SSO_PROVIDER_AUTH_CANCELED' })
    desktopAPI?.closeChildWindows()
  }

  let before = loginActor.getSnapshot().value
  /** A login has ended: well, by a refusal, or by a failure that may pass. */
  function answerTransition({ value, context }: ReturnType<typeof loginActor.getSnapshot>): void {
    const hasEnded = TRANSIENT_LOGIN_STATES.includes(before) && !TRANSIENT_LOGIN_STATES.includes(value)
    const wasAnswered = before !== 'connectingSocket'
    // An open link would take the next login, which may be for another server.
    if (value === 'idle' && before !== 'idle') CvproxyManager.disconnect()
    before = value
    if (!hasEnded) return
    const { errorMessage } = context
    const { attemptsUsed } = backoff
    if (value === 'idle' && errorMessage && !state.isAuthError) backoff.schedule({ wasAnswered })
    else if (value === 'idle' && errorMessage) {
      const details = { errorMessage, attemptsUsed }
      logger.cvproxy.info('[CONN] Auth error from server, stopping reconnect sequence', details)
      backoff.reset()
    } else if (value !== 'idle' && !errorMessage) {
      if (attemptsUsed > 0) {
        const details = { attemptsUsed, finalState: value }
        logger.cvproxy.info('[CONN] Reconnect succeeded, resetting budget', details)
      }
      clearTimeout(brandRetry)
      backoff.reset()
    }
  }

  const transitions = loginActor.subscribe(answerTransition)
  const ends = [
    watch(
      () => store.getters.isUserAuthenticated,
      (isSignedIn) => isSignedIn && backoff.noteSessionStart(),
      { flush: 'sync' },
    ),
    emitter.on('auth-err', (code, message) => {
      // An answer that nobody could read says nothing against the user.
      state.isAuthError = code !== AuthErrorType.UNREADABLE_REPLY
      state.refusingServer = store.state.socket.serverIp
      state.tfaEnforce = handleAuthError(code, message) ?? state.tfaEnforce
    }),
    emitter.on('sso-auth-err', (code) => {
      state.isAuthError = true
      handleSSOAuthError(code)
    }),
    emitter.on('clear-auth-err', clearAuthError),
    networkMonitor.emitter.on(NetworkEvents.ONLINE, handleNetworkOnline),
    () => transitions.unsubscribe(),
    () => backoff.reset(),
    () => clearTimeout(brandRetry),
    // What is still being prepared must not go on behind another screen.
    () => latest++,
  ]
  onScopeDispose(() => ends.forEach((end) => end()))

  function clearAuthError(): void {
    Object.assign(state, { isConnError: false, formFieldEmpty: false })
    loginActor.send({ type: 'ERROR.CLEAR' })
  }

  function updateLoginMode(mode: LoginModes): void {
    clearAuthError()
    loginActor.send({ type: 'MODE.SWITCH', mode })
  }

  async function start(): Promise<void> {
    const wasSessionShort = backoff.resumeAfterShortSession()
    if (wasDisplacedByNewerSession())
      loginActor.send({ type: 'ERROR', message: phrase('login.signed-in-elsewhere') })
    const hasAuthToken = authToken() !== null
    const hasSsoToken = ssoToken() !== null
    const provisioned = await applyMsiProvisioning({ hasAuthToken, hasSsoToken })
    provisionedEdition = provisioned?.edition ?? null
    if (provisioned?.ssoLogin) updateLoginMode('sso')
    if (provisioned?.credentials)
      await startLoginProcessViaEmail({ ...provisioned.credentials, agentNumber: '', agentPin: '' })
    else {
      if (!hasAuthToken && !hasSsoToken) localStorage.removeItem('editions-data')
      // A sign-in that goes on from before the page was loaded, or from an identity provider, needs no second one.
      if (!RECONNECTABLE_LOGIN_STATES.includes(loginActor.getSnapshot().value)) return
      if (canSignInAgain() && (await isCallInOtherTab())) {
        loginActor.send({ type: 'RESET' })
        loginActor.send({ type: 'ERROR', message: phrase('login.in-call-elsewhere') })
      } else if (wasSessionShort && canSignInAgain()) backoff.schedule()
      else await signInAgain()
    }
  }

  return {
    state,
    /** Resolves when it is clear whether the page signs in by itself. */
    started: start(),
    isReconnectPending: computed(() => backoff.isPending.value && canSignInAgain()),
    startLoginProcessViaEmail,
    /** An edition was chosen for a single sign-on. */
    async startLoginViaSso() {
      allowSignIn()
      await setEdition(signInAgain)
    },
    /** Whoever types doesn't want the form to go away. */
    stopReconnecting() {
      clearTimeout(brandRetry)
      backoff.reset()
      forgetKeptCredentials()
    },
    updateLoginMode,
    clearAuthError,
    hideEmptyFieldLine: () => (state.formFieldEmpty = false),
    cancelLogin,
    cancelSSOAuth,
  }
}
