// The `socket` module of the store: what the page knows about its link to the PBX.
import { Branding } from '#ui/foundation/look/branding.ts'
import { desktopAPI, isDesktop } from '#ui/foundation/desktop.ts'
import { SettingsStorageService } from '#ui/foundation/settingsStorageService.ts'
import type { ActionContext, StoreModule } from '#ui/state/operations.ts'
import { getDefaultHostname } from '#ui/foundation/signIn/hosts.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'

export const SocketState = {
  DISCONNECTED: 'disconnected',
  CONNECTING: 'connecting',
  /** The socket is open, nobody is signed in. */
  CONNECTED: 'connected',
  AUTHORIZING: 'authorizing',
  AUTHORIZED: 'authorized',
} as const
export type SocketState = (typeof SocketState)[keyof typeof SocketState]

/** Credentials are kept in Base64 and in memory only: a reconnect signs in with them again. */
interface SocketModuleState {
  userLoggedOut: boolean
  /** What the user typed as server, now or last time; empty to find it from the e-mail address. */
  customHost: string
  userEmail: string
  userPass: string
  userToken: string
  apiToken: string
  socketState: SocketState
  tenantCode: string
  /** The server in use: a host name or an address. */
  serverIp: string
  /** No server was found from the e-mail address; `srvExtractedHost` is the domain that was tried. */
  srvFailed: boolean
  srvExtractedHost: string
  /** The product's name, as the sign-in page shows it. */
  appName: string
}

const encode = (text: string): string => btoa(String.fromCharCode(...new TextEncoder().encode(text)))
const decode = (encoded: string): string =>
  new TextDecoder().decode(Uint8Array.from(atob(encoded), (character) => character.charCodeAt(0)))

/** In the browser the page's own server is the only one. */
const rememberedHost = (): string => (isDesktop && SettingsStorageService.customHost.get()) || ''

const mutations = {
  LOGOUT(state: SocketModuleState) {
    state.userLoggedOut = true
    state.srvFailed = false
    state.srvExtractedHost = ''
    state.userToken = ''
    state.apiToken = ''
    desktopAPI?.updateTrayMenu({ userLoggedOut: true })
  },
  SET_CUSTOM_HOST(state: SocketModuleState, host: string) {
    state.customHost = host
  },
  SET_USER_EMAIL(state: SocketModuleState, encoded: string) {
    state.userEmail = encoded
  },
  SET_USER_PASSWORD(state: SocketModuleState, encoded: string) {
    state.userPass = encoded
  },
  SET_USER_TOKEN(state: SocketModuleState, encoded: string) {
    state.userToken = encoded
  },
  SET_API_TOKEN(state: SocketModuleState, encoded: string) {
    state.apiToken = encoded
  },
  SET_SOCKET_STATE(state: SocketModuleState, socketState: SocketState) {
    state.socketState = socketState
    if (socketState !== SocketState.AUTHORIZED) return
    state.userLoggedOut = false
    desktopAPI?.updateTrayMenu({ userLoggedOut: false })
  },
  SET_TENANT_CODE(state: SocketModuleState, code: string) {
    state.tenantCode = code
  },
  SET_SERVER_IP(state: SocketModuleState, host: string) {
    state.serverIp = host
  },
  SET_SRV_FAILED(state: SocketModuleState, failed: boolean) {
    state.srvFailed = failed
  },
  SET_SRV_EXTRACTED_HOST(state: SocketModuleState, host: string) {
    state.srvExtractedHost = host
  },
  SET_APP_NAME(state: SocketModuleState, name: string) {
    state.appName = name
  },
}

type Context = ActionContext<SocketModuleState, typeof mutations>

export const socket = {
  namespaced: true,
  state: (): SocketModuleState => ({
    userLoggedOut: true,
    customHost: rememberedHost(),
    userEmail: '',
    userPass: '',
    userToken: '',
    apiToken: '',
    socketState: SocketState.DISCONNECTED,
    tenantCode: '',
    serverIp: rememberedHost() || getDefaultHostname(),
    srvFailed: false,
    srvExtractedHost: '',
    appName: Branding.APP_NAME,
  }),
  /**
   * `logout` clears what has to go. The rest must not end with the user, since the next sign-in fills it before its user is
   * known.
   */
  ends: 'never',
  getters: {
    isMultitenantMode: (state: SocketModuleState): boolean => state.tenantCode !== '',
    serverIp: (state: SocketModuleState): string => state.serverIp,
    socketState: (state: SocketModuleState): SocketState => state.socketState,
    getDecodedUserEmail: (state: SocketModuleState): string => decode(state.userEmail),
    getDecodedUserPassword: (state: SocketModuleState): string => decode(state.userPass),
    getDecodedUserToken: (state: SocketModuleState): string => decode(state.userToken),
    getDecodedApiToken: (state: SocketModuleState): string => decode(state.apiToken),
  },
  mutations,
  actions: {
    logout({ commit }: Context) {
      commit('LOGOUT')
      commit('SET_TENANT_CODE', '')
      // An open question was meant for the user who has gone.
      useConfirmDialog().reset()
    },
    storeCustomHost({ commit }: Context, host: string) {
      commit('SET_CUSTOM_HOST', host)
      commit('SET_SERVER_IP', host || getDefaultHostname())
    },
    storeUserEmail({ commit }: Context, email: string) {
      commit('SET_USER_EMAIL', encode(email))
    },
    storeUserPassword({ commit }: Context, password: string) {
      commit('SET_USER_PASSWORD', encode(password))
    },
    storeUserToken({ commit }: Context, token: string) {
      commit('SET_USER_TOKEN', encode(token))
    },
    storeApiToken({ commit }: Context, token: string) {
      commit('SET_API_TOKEN', encode(token))
    },
    setSocketState({ commit }: Context, state: SocketState) {
      commit('SET_SOCKET_STATE', state)
    },
    setTenantCode({ commit }: Context, code: string) {
      commit('SET_TENANT_CODE', code)
    },
    setServerIp({ commit }: Context, host: string) {
      commit('SET_SERVER_IP', host)
    },
    markSRVLookupAsFailed({ commit }: Context) {
      commit('SET_SRV_FAILED', true)
    },
    resetSRVLookupOutcome({ commit }: Context) {
      commit('SET_SRV_FAILED', false)
    },
    setSrvExtractedHost({ commit }: Context, host: string) {
      commit('SET_SRV_EXTRACTED_HOST', host)
    },
  },
} satisfies StoreModule<SocketModuleState>
