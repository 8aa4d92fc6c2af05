// What the session needs of the machine that leads through the sign-in.

/** How an account signs in. */
export interface AccountRecord {
  /** The server's address directly followed by the chat user id. */
  id: string
  host: string
  email: string
  name: string
  extension: string
  avatar: string
  edition: number | null
  authType: { type: string; sso_provider: string }
  /** When it was saved last, in milliseconds since the epoch. */
  timestamp: number
  agent?: { number: string; pin?: string }
}

export type LoginMachineEvent =
  { type: 'ACCOUNT.SAVE'; account: AccountRecord } | { type: 'ERROR'; message: string } | { type: 'RESET' }

/** `loginActor`, as far as the session drives it. */
export interface LoginMachine {
  send(event: LoginMachineEvent): void
  getSnapshot(): {
    value: unknown
    context: {
      userAccount: AccountRecord | null
      savedAccounts: AccountRecord[]
      loginMethod: string
      /** The user lets this computer keep the account. */
      saveAccount: boolean
      /** The user is changing the edition. */
      editionsOnlyAuth: boolean
    }
  }
}
