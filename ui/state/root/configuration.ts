// What the PBX tells at a sign-in: its configuration, its facts, the editions that the account may use, the tenant.
import { CorvaneInfo } from '#ui/state/root/corvaneInfo.ts'
import { commit, dispatch, store } from '#ui/state/store.ts'
import { PhoneDeviceEnum } from '#ui/state/values.ts'
import type { ConfigurationReply } from '#ui/session/configuration.wire.ts'
import { sha256Hex } from '#ui/foundation/signIn/authCrypto.ts'
import { hasTenantStyle, removeCustomBrandingStyle } from '#ui/foundation/look/tenantStyle.ts'
import { pageStorage } from '#ui/foundation/pageStorage.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { isEdition } from '#ui/session/records/edition.ts'
import type { LoginReplyRecord } from '#ui/session/login.wire.ts'

/** Tells the sign-in, after a restart, which edition to ask for. */
const EDITIONS_KEY = 'editions-data'
const NO_TENANT = 'default'

export const configurationActions = {
  async loadCorvaneConfig(_: unknown, reply: Omit<ConfigurationReply, 'action'>): Promise<void> {
    commit('SET_CORVANE_CONFIG', reply.fields)
    commit('SET_PARKING_LOTS_CONFIG', reply.parking_lots)
    const isWebRTCEnabled = reply.sip_config?.webrtc_enabled
    if (isWebRTCEnabled !== undefined) commit('SET_WEBRTC_ENABLED', isWebRTCEnabled)
    const footer = reply.sms_options?.sms_footer_text
    // An empty footer is passed on as well: the administrator has removed it.
    if (footer !== undefined) engine('sms').setSMSFooter(footer)
    if (reply.additional_options) commit('SET_CORVANE_ADDITIONAL_OPTIONS', reply.additional_options)
    const phone = store.getters.getCorvaneConfigFieldValue('varnok_default_client_phone')
    if (phone === PhoneDeviceEnum.SOFTPHONE || phone === PhoneDeviceEnum.DESKPHONE)
      await dispatch('preferences/setPbxForcedPhone', phone)
    else await dispatch('preferences/restorePhonePreferences')
  },

  setCorvaneInfo(_: unknown, reply: LoginReplyRecord): void {
    const { version = '', api_version = '', cvproxy_commit = '', tenant_code, license = '' } = reply
    commit('SET_CORVANE_INFO', new CorvaneInfo(version, api_version, cvproxy_commit, tenant_code, license))
  },

  /** Takes editions as the PBX lists them, '1,4', or as numbers. Unknown ones are dropped. */
  setAllowedEditions(_: unknown, editions: string | readonly number[]): void {
    const numbers = typeof editions === 'string' ? editions.split(',').map(Number) : editions
    const allowedEditions = numbers.filter(isEdition).sort((a, b) => a - b)
    commit('SET_ALLOWED_EDITIONS', allowedEditions)
    pageStorage.setItem(EDITIONS_KEY, JSON.stringify({ edition: store.state.edition, allowedEditions }))
  },

  /** Puts the style of the tenant on the page, in place of another tenant's. */
  async checkForCustomBrandingStyle(_: unknown, tenantCode = ''): Promise<void> {
    const host = store.state.socket.serverIp
    const key = `tc${await sha256Hex(host)}`
    // Meanwhile the user may have gone on to another server.
    if (host !== store.state.socket.serverIp) return
    const code = tenantCode || NO_TENANT
    const stored = pageStorage.getItem(key)
    const isReplaced = stored !== null && stored !== NO_TENANT && stored !== tenantCode
    if (isReplaced) removeCustomBrandingStyle()
    if (isReplaced || !hasTenantStyle()) engine('branding').applyCustomBrandingStyle(host, code)
    pageStorage.setItem(key, code)
  },
}
