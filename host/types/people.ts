// Records of people and conversations as they cross the bridge: plain data, without the getters that pages add.

/** An entry of the extension directory. */
export interface Contact {
  user_id: string
  extension: string
  name: string
  email: string
  /** Address of the picture, empty when there is none. */
  avatar: string
  departments: string[]
  /** Phone do-not-disturb; 1 is on. */
  dnd: number
  location: string
  /** Each entry maps one number to its description. */
  mobile_phones: Record<string, string>[]
  sms_did: string
  sms_numbers: { number: string; label: string }[]
  /** State of the extension's phone, -1 while unknown. */
  hint: number
  title?: string
  customServerIP?: string
}

/** The replies below one chat message, whose id is the thread's id. */
export interface Thread {
  id: string
  session_id: string
  name: string
  /** User id of who started it. */
  origin: string
  unread: number
  muted: boolean
  initialMessageFetchDone: boolean
  hasNewMessagesSinceLastSync: boolean
  numOfNewMessagesSinceLogin: number
}
