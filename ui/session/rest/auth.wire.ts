// The sign-in to the PBX's REST API: what is sent to `/api/v2/login` and `/api/v2/refresh_token`, and what comes back.

export const REST_LOGIN_PATH = '/v2/login'
export const REST_REFRESH_PATH = '/v2/refresh_token'

export const LoginType = {
  PASSWORD_AUTH: 'password_auth',
  TFA_TOKEN_AUTH: 'tfa_token_auth',
  SSO_TOKEN_AUTH: 'sso_token_auth',
} as const

interface AgentFields {
  agent_number?: string
  /** Sent only together with an agent's number. */
  agent_pin?: string
}

export type RestLoginRequest =
  | { type: 'password_auth'; payload: AgentFields & { email: string; password: string } }
  | { type: 'tfa_token_auth' | 'sso_token_auth'; payload: AgentFields & { token: string } }

export interface RestTokens {
  access_token: string
  refresh_token: string
}

export interface RefreshRequest {
  refresh_token: string
}

/** The `code` of a refusal whose access token is wrong or has expired. */
export const INVALID_TOKEN_CODE = 60000
