// Signs the user in to the PBX's REST API and keeps that sign-in alive for every service that shares the client.
import { hasTexts, isRecord } from '#ui/foundation/checks.ts'
import { Emitter } from '#ui/foundation/emitter.ts'
import { logger } from '#ui/foundation/logger.ts'
import { ApiError, type ApiRequest, type ApiResponse } from '#ui/session/rest/apiClient.ts'
import { ApiClientManager } from '#ui/session/rest/apiClientManager.ts'
import {
  INVALID_TOKEN_CODE,
  LoginType,
  REST_LOGIN_PATH,
  REST_REFRESH_PATH,
  type RefreshRequest,
  type RestLoginRequest,
  type RestTokens,
} from '#ui/session/rest/auth.wire.ts'
import { store } from '#ui/state/store.ts'
import { getSSOApiTokenHash } from '#ui/session/identity/deviceIdentity.ts'
import { buildWebUrl } from '#ui/foundation/signIn/hosts.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'

const v2APIManagerEvents = {
  LOGIN_SUCCESS: 'login_success',
  LOGIN_FAILED: 'login_failed',
  TOKEN_EXPIRED: 'token_expired',
  CONFIG_LOADED: 'config_loaded',
  CONTACTS_LOADED: 'contacts_loaded',
  CONTACT_LOADED: 'contact_loaded',
  CONTACT_LOAD_FAILED: 'contact_load_failed',
  CONTACT_CREATION_FAILED: 'contact_creation_failed',
} as const

export interface AuthEvents {
  /** The whole body of the answer. */
  login_success: [tokens: RestTokens]
  login_failed: [error: unknown]
  /** The refresh token was refused: nothing but a new sign-in helps. */
  token_expired: []
}

const NOT_INITIALIZED = 'Nobody has signed in to the REST API yet'
const SESSION_ENDED = 'The session that asked for this has ended'

/** Where the session's PBX answers REST requests. */
export const getAuthAPIEndpoint = (): string => buildWebUrl(store.state.socket.serverIp, '/api/org')

export class AuthService {
  readonly emitter = new Emitter<AuthEvents>()
  readonly #clients = ApiClientManager.getInstance()
  #baseURL = ''
  #userId = ''
  #refresh: Promise<void> | undefined
  /** Set while the link is lost. */
  #return: PromiseWithResolvers<undefined> | undefined

  /** For each user who signs in. The access token is the one that is stored for the user, if any. */
  initialize(baseURL: string, authToken: string | null, userId: string): void {
    this.close()
    this.#baseURL = baseURL
    this.#userId = userId
    if (authToken) TokenStorageService.setAccessToken(userId, authToken)
    this.#createApiClient()
  }

  /** The link is lost. What begins or has to renew its token waits until the same user is signed in again. */
  pause(): void {
    this.#return ??= Promise.withResolvers()
  }

  /** The user has left: what is still under way fails, and no token of it is stored any more. */
  close(): void {
    this.#userId = ''
    this.#refresh = undefined
    this.#return?.resolve(undefined)
    this.#return = undefined
  }

  loginWithEmailAndPassword(
    email: string,
    password: string,
    agentNumber: string,
    agentPin: string,
  ): Promise<RestTokens> {
    const payload = { email, password, ...agentFields(agentNumber, agentPin) }
    return this.performLogin({ type: LoginType.PASSWORD_AUTH, payload })
  }

  /** Takes the token by which the second factor remembers this device. */
  loginWithTFA(token: string, agentNumber: string, agentPin: string): Promise<RestTokens> {
    const payload = { token, ...agentFields(agentNumber, agentPin) }
    return this.performLogin({ type: LoginType.TFA_TOKEN_AUTH, payload })
  }

  async loginWithSSO(token: string, agentNumber: string, agentPin: string): Promise<RestTokens> {
    const userId = this.#userId
    const payload = { token: await getSSOApiTokenHash(token), ...agentFields(agentNumber, agentPin) }
    if (userId !== this.#userId) throw new Error(SESSION_ENDED)
    return this.performLogin({ type: LoginType.SSO_TOKEN_AUTH, payload })
  }

  async performLogin(loginRequest: RestLoginRequest): Promise<RestTokens> {
    if (!this.#userId || !this.#clients.apiClient) throw new Error(NOT_INITIALIZED)
    const userId = this.#userId
    try {
      const tokens = await this.#requestTokens(REST_LOGIN_PATH, loginRequest)
      this.#storeTokens(userId, tokens)
      this.#createApiClient()
      this.emitter.emit(v2APIManagerEvents.LOGIN_SUCCESS, tokens)
      return tokens
    } catch (error) {
      if (userId === this.#userId) this.emitter.emit(v2APIManagerEvents.LOGIN_FAILED, error)
      return this.handleError(error, 'login')
    }
  }

  /** Renews the tokens; whoever asks meanwhile waits for the same renewal. */
  refreshAccessToken(): Promise<void> {
    if (this.#refresh) return this.#refresh
    const refresh = this.#refreshTokens().finally(() => {
      if (this.#refresh === refresh) this.#refresh = undefined
    })
    this.#refresh = refresh
    return refresh
  }

  async #refreshTokens(): Promise<void> {
    const userId = this.#userId
    const refreshToken = TokenStorageService.getRefreshToken(userId)
    if (!refreshToken || !this.#clients.apiClient) throw new Error(NOT_INITIALIZED)
    try {
      const request: RefreshRequest = { refresh_token: refreshToken }
      this.#storeTokens(userId, await this.#requestTokens(REST_REFRESH_PATH, request))
    } catch (error) {
      if (!(error instanceof ApiError) || error.response?.status !== 401)
        return this.handleError(error, 'refresh token')
      // A refresh token serves once: another tab of the browser may have been first, and has stored the new ones.
      const stored = TokenStorageService.getRefreshToken(userId)
      if (stored && stored !== refreshToken) return
      TokenStorageService.removeRestTokens(userId)
      if (userId === this.#userId) this.emitter.emit(v2APIManagerEvents.TOKEN_EXPIRED)
    }
  }

  async #requestTokens(path: string, data: RestLoginRequest | RefreshRequest): Promise<RestTokens> {
    const url = this.#baseURL.replace('/api/org', '/api') + path
    const tokens = (await this.#clients.apiClient?.request({ url, method: 'POST', data }))?.data
    if (!hasTexts(tokens, 'access_token', 'refresh_token')) throw new Error('The answer holds no tokens')
    return tokens
  }

  /** Tokens that arrive when somebody else has signed in belong to nobody here. */
  #storeTokens(userId: string, { access_token, refresh_token }: RestTokens): void {
    if (userId !== this.#userId) throw new Error(SESSION_ENDED)
    TokenStorageService.setAccessToken(userId, access_token)
    TokenStorageService.setRefreshToken(userId, refresh_token)
  }

  /** A client serves one user: what is left of the one before fails, and never speaks for the next. */
  #createApiClient(): void {
    const userId = this.#userId
    this.#clients.createClient(
      (response) => response,
      (error) => this.onHTTPRequestError(error, userId),
      (request) => this.onBeforeHTTPRequest(request, userId),
    )
  }

  async onBeforeHTTPRequest(request: ApiRequest, userId: string): Promise<ApiRequest> {
    await this.#return?.promise
    if (userId !== this.#userId) throw new Error(SESSION_ENDED)
    const Authorization = bearer(userId)
    const headers = {
      ...request.headers,
      ...(Authorization && { Authorization }),
      // A form names its own type, with the line that parts its fields.
      ...(!(request.data instanceof FormData) && { 'Content-Type': 'application/json' }),
    }
    return { ...request, baseURL: this.#baseURL, headers }
  }

  /** Renews a refused access token and sends the request again, once. */
  async onHTTPRequestError(error: unknown, userId: string): Promise<ApiResponse> {
    if (!(error instanceof ApiError) || !isTokenRefused(error)) throw error
    if (userId !== this.#userId || !TokenStorageService.getRefreshToken(userId)) throw error
    // A refusal may come late, when another request has had the token renewed already.
    const isStillRefused = error.request.headers?.Authorization === bearer(userId)
    if (isStillRefused) await this.refreshAccessToken()
    const client = this.#clients.apiClient
    if (userId !== this.#userId || !client || !TokenStorageService.getAccessToken(userId)) throw error
    return client.request({ ...error.request, isRenewed: true })
  }

  handleError(error: unknown, context: 'login' | 'refresh token'): never {
    logger.api.error(`v2API Error in ${context}`, { error: String(error) })
    throw new Error(`Failed to ${context}: ${getErrorMessage(error)}`, { cause: error })
  }
}

function bearer(userId: string): string | undefined {
  const token = TokenStorageService.getAccessToken(userId)
  return token ? `Bearer ${token}` : undefined
}

function isTokenRefused({ request, response }: ApiError): boolean {
  if (request.isRenewed || response?.status !== 401) return false
  if (request.url.includes(REST_LOGIN_PATH) || request.url.includes(REST_REFRESH_PATH)) return false
  return isRecord(response.data) && response.data.code === INVALID_TOKEN_CODE
}

function getErrorMessage(error: unknown): string {
  if (!(error instanceof ApiError)) return error instanceof Error ? error.message : String(error)
  if (!error.response) return 'No response received from server'
  return error.response.statusText || `Request failed with status ${error.response.status}`
}

function agentFields(agentNumber: string, agentPin: string): { agent_number?: string; agent_pin?: string } {
  if (!agentNumber) return {}
  return { agent_number: agentNumber, ...(agentPin && { agent_pin: agentPin }) }
}
