// The frames of the encrypted login, as the client proxy speaks them.

/** The fields of a login's frame. Everything else travels inside the cipher text. */
export const LoginField = {
  /** The server's random text, which makes each login unique. */
  NONCE: 'nonce',
  /** The cipher text. */
  SEALED: 'webauth',
  EMAIL: 'email',
  TOKEN: 'token',
  SSO_TOKEN: 'sso_token',
} as const

/** The check of a second factor: its action and its fields. */
export const VERIFY_OTP = 'verify_otp'
export const OtpField = { CODE: 'otp_code', IS_REMEMBERED: 'remember' } as const

/** How a login request says who signs in; the proxy derives the cipher's key from it. */
export type LoginIdentity =
  | { [LoginField.EMAIL]: string }
  | { [LoginField.TOKEN]: string }
  | { [LoginField.SSO_TOKEN]: string }

export interface NonceRequest {
  action: 'get_nonce'
}

export interface NonceReply {
  action: 'get_nonce'
  /** Hexadecimal digits of rot13("randomKey:initVector"). */
  [LoginField.NONCE]: string
}

export type LoginAction = 'auth' | 'tfa_auth' | 'sso_auth'

export type LoginRequest = LoginIdentity & {
  action: LoginAction
  /** Cipher text of a `LoginRecord`. */
  [LoginField.SEALED]: string
}

/** What a client says about itself. */
export interface ClientIdentity {
  /** The program's name, as colleagues see it. */
  client_name: string
  client_type: 'varnok2' | 'varnok_web'
  app_type: 'varnok_electron' | 'varnok_web'
  /** Which family of brands it belongs to; null while that is unknown. */
  varnok_type: 0 | 1 | 2 | null
  internal_version: number
  browser_info: string
  use_token: true
}

/** The record inside a login request. Which fields it has tells how the user signs in. */
export interface LoginRecord extends ClientIdentity {
  email?: string
  password?: string
  new_password?: string
  skip_init?: boolean
  token?: string
  /** A proof that the client holds the single-sign-on token, valid until `timestamp`. */
  sso_token?: string
  /** A proof that the client holds the token by which the second factor remembers a device, valid until `timestamp`. */
  tfa_token?: string
  timestamp?: number
  otp_code?: string
  device_uid: string
  device_name: string
  supported_features: number
  utc_timestamp?: number
  edition?: number
  /** The client can't name an edition yet and wants to know which ones are allowed. */
  editions_only?: 1
  agent_number?: string
  agent_pin_hash?: string
}

/** Checks the code of a second factor, after a login whose reply had `tfa_required`. */
export interface VerifyOtpRequest {
  action: typeof VERIFY_OTP
  [OtpField.CODE]: string
  /** The user trusts this device: the reply then brings a token by which it is known again. */
  [OtpField.IS_REMEMBERED]: boolean
}

export type VerifyOtpReply =
  /** Whatever the login's reply has left out may come with it, sealed or not. */
  | ({ action: typeof VERIFY_OTP; webauth?: string } & Partial<LoginReplyRecord>)
  /** 184 the code is wrong, 185 the login took too long, 197 the clocks differ, 198 the token is not valid. */
  | { action: typeof VERIFY_OTP; error_code: number; error_message?: string }

/** Why the proxy refuses a login. */
export const AuthErrorType = {
  EDITION_NOT_ALLOWED: 102,
  FIRST_TIME: 104,
  NO_ACCESS_TO_OTHER_EDITIONS: 105,
  WRONG_EMAIL_OR_PASS: 110,
  AGENT_NUMBER_INVALID: 175,
  AGENT_PIN_INVALID: 176,
  AGENT_CREDENTIALS_CHECK_FAILED: 177,
  /** Not a code of the proxy: its answer could not be read. */
  UNREADABLE_REPLY: -1,
} as const
export type AuthErrorType = (typeof AuthErrorType)[keyof typeof AuthErrorType]

/** A reply holds exactly one of: cipher text of a `LoginReplyRecord`, the allowed editions, or an error. */
export type LoginReply =
  | { action: LoginAction; webauth: string }
  | { action: LoginAction; editions: string }
  | { action: LoginAction; error_code: number; error_message?: string }

/** The record inside a successful reply. */
export interface LoginReplyRecord {
  varnok_sessionID: string
  token?: string
  api_token?: string
  omni_token?: string
  auth_token?: string
  extension: string
  secret: string
  chat_user_id: string
  email: string
  tenant_code?: string
  license?: string
  version?: string
  api_version?: string
  /** The build of the client proxy. */
  cvproxy_commit?: string
  corvane_branding_enabled?: boolean
  agent_pin?: string
  /** A notice for the user: its code, and its text where the code has none of its own. */
  display_message_code?: number
  display_message_text?: string
  tfa_required?: boolean
}
