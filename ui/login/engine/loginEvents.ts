// What the login machine knows and what it is told.
import type { LoginModes, SsoProvider, UserAccount } from '#ui/session/identity/accounts.ts'
import type { Edition } from '#ui/session/records/edition.ts'

/** What the program does by itself while nobody signs in; `automaticSignIn.ts` carries it out. */
export type Plan =
  | 'rest'
  /** The sign-in view has opened: the page may be able to sign in with what it has stored. */
  | 'open'
  /** The last login failed in a way that may pass. */
  | 'retry'
  /** The last login failed, and nobody has answered. */
  | 'retryUnanswered'
  /** The PBX didn't tell its brand, so the same login has to wait. */
  | 'askBrand'

export interface LoginContext {
  /** The selected account: the sign-in form shows it, and the login takes its edition and agent data. */
  userAccount: UserAccount | null
  savedAccounts: UserAccount[]
  loginMethod: LoginModes
  /** The user wants this account to be offered again. */
  saveAccount: boolean
  /** A change of edition: the next login asks only which editions are allowed. */
  editionsOnlyAuth: boolean
  /** The running login was started by confirming an edition. */
  authInitiatedFromEditionSelect: boolean
  errorMessage: string
  /** The server on whose portal the error can be mended; empty for none. */
  portal: string
  /** Which server is tried, while it isn't the first. */
  progress: string
  /** The sign-in view is open; behind another one the program doesn't sign in by itself. */
  isViewOpen: boolean
  plan: Plan
  /** Logins in a row that the program has begun by itself; null once the user has begun one. */
  attempts: number | null
  /** The login in progress uses a stored token, not the e-mail address and the password. */
  byToken: boolean
  /**
   * The session that began last. Its credentials may sign in again, until somebody types others or selects an account.
   */
  lastSession: { since: number } | null
  /** How many sessions in a row were short. Each makes the next pause longer, and none uses up an attempt. */
  shortSessions: number
  /** What an administrator has set for all new accounts. */
  provisionedEdition: Edition | null
  /** The password of the login in progress; never stored. */
  password: string
  newPassword: string
  /** The server that a single sign-on was started for; empty for the current one. */
  host: string
}

/** PINs travel as SHA-256, or as empty text when there is none. */
export type LoginEvent =
  | {
      type: 'LOGIN.SUBMIT'
      email: string
      password: string
      remember: false
      edition: Edition | null
      agentNumber: string
      agentPin: string
      attempts?: number | null
    }
  | { type: 'LOGIN.AUTH_TOKEN'; attempts?: number | null }
  | { type: 'LOGIN.PROGRESS'; text: string }
  | { type: 'LOGIN.SSO'; url: string; provider: SsoProvider; host?: string }
  /** `changesEdition` says what the sign-on was started for, where the page has been left meanwhile. */
  | { type: 'LOGIN.SSO_TOKEN_FETCHED'; changesEdition?: boolean }
  | { type: 'LOGIN.SSO_PROVIDER_AUTH_CANCELED' }
  | { type: '2FA.SUBMIT'; otp: string; remember: boolean }
  | { type: 'FIRST_TIME_LOGIN.SUBMIT'; newPassword: string }
  | { type: 'EDITION.SELECT'; edition: Edition }
  | { type: 'EDITION.CONFIRM'; edition: Edition; agentNumber: string; agentPin: string }
  | { type: 'EDITION.CHANGE'; url?: string }
  | { type: 'EDITION.PROVISIONED'; edition: Edition | null }
  | { type: 'ACCOUNT.SELECT'; account: UserAccount }
  | { type: 'ACCOUNT.SAVE'; account: UserAccount }
  | { type: 'ACCOUNT.REMOVE_SAVED'; id: string }
  | { type: 'ACCOUNT.TOGGLE_SAVE' }
  | { type: 'ACCOUNT.UPDATE_AGENT'; agentNumber?: string; agentPin: string }
  | { type: 'ACCOUNT.UPDATE_HOST'; host: string }
  | { type: 'ACCOUNT.LOG_IN_WITH_ANOTHER' }
  | { type: 'ACCOUNT.LOG_IN_WITH_ANOTHER.CANCEL' }
  | { type: 'MODE.SWITCH'; mode: LoginModes }
  | { type: 'SSO.PROVIDER_CHANGED'; provider: SsoProvider }
  | { type: 'NAVIGATION.PASSWORD_RESET' }
  /** The text is translated already. */
  | { type: 'ERROR'; message: string }
  | { type: 'ERROR.CLEAR' }
  | { type: 'BACK' }
  | { type: 'RESET' }
  | { type: 'LEGACY.MIGRATE'; accounts: UserAccount[]; selectedAccount: UserAccount | null }
  | { type: 'LOGOUT' }
  | { type: 'VIEW.OPENED' }
  | { type: 'VIEW.CLOSED' }
  /** Whoever types means another sign-in than the one that the program would repeat. */
  | { type: 'FORM.CHANGED' }
  | { type: 'NETWORK.ONLINE' }

export type LoginState =
  | 'idle'
  | 'connectingSocket'
  | 'connectingSocketWithNewAccount'
  | 'waitingForNonce'
  | 'authenticating'
  | 'awaiting2FA'
  | 'verifying2FA'
  | 'selectingEdition'
  | 'authenticatingSSO'
  | 'changingEditionSSO'
  | 'firstTimeLogin'
  | 'loggingInWithAnotherAccount'
  | 'resettingPassword'
  | 'loggedIn'

/** A login is in progress. */
export const TRANSIENT_LOGIN_STATES: readonly LoginState[] = [
  'authenticating',
  'connectingSocket',
  'waitingForNonce',
  'connectingSocketWithNewAccount',
  'verifying2FA',
  'selectingEdition',
  'awaiting2FA',
]
