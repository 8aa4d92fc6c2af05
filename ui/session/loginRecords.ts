// The records inside the encrypted login: what the client says about itself, and whether an answer is one.
import { Branding } from '#ui/about/branding.ts'
import { hasTexts } from '#ui/foundation/checks.ts'
import { isDesktop } from '#ui/foundation/desktop.ts'
import type { LoginRecord, LoginReplyRecord } from '#ui/session/login.wire.ts'

const EDITION_BUSINESS = 1

export function loginRecord(credentials: Pick<LoginRecord, 'email' | 'password'>): LoginRecord {
  const browser_info = navigator.userAgent
  return {
    client_name: `${Branding.APP_NAME} ${isDesktop ? 'Desktop' : 'Web'}`,
    client_type: isDesktop ? 'varnok2' : 'varnok_web',
    app_type: isDesktop ? 'varnok_electron' : 'varnok_web',
    varnok_type: null,
    internal_version: 9,
    browser_info,
    device_uid: '',
    device_name: browser_info,
    use_token: true,
    supported_features: 0,
    utc_timestamp: Math.floor(Date.now() / 1000),
    edition: EDITION_BUSINESS,
    ...credentials,
  }
}

export function isLoginReplyRecord(value: unknown): value is LoginReplyRecord {
  return hasTexts(
    value,
    'varnok_sessionID',
    'token',
    'api_token',
    'extension',
    'secret',
    'chat_user_id',
    'email',
  )
}
