// The program itself: platform, main window, start by a link, secrets of saved accounts, provisioning.
import type { Subscribe, Unsubscribe } from '#host/types/members.ts'

export type Platform = 'win32' | 'darwin' | 'linux'
type OsTheme = 'Dark' | 'Light'

export interface DesktopAppInfo {
  name: string
  version: string
  /** Version of the desktop shell, and of the web engine inside it. */
  shellVersion: string
  engineVersion: string
  osInfo: { name: string; version: string; arch: string }
}

export interface ScreenSource {
  /** Begins with "screen" or "window". */
  id: string
  name: string
  /** The picture as a data address, and its size in pixels. */
  thumbnail: string
  width: number
  height: number
}

interface ProtocolDialAction {
  type: 'dial'
  /** Digits, "+", "*" and "#". */
  number: string
}

interface ProtocolRecordingAction {
  type: 'pauserec' | 'resumerec'
}

/** What a link that was opened outside the program asks for. */
export type ProtocolAction = ProtocolDialAction | ProtocolRecordingAction

/** What an administrator set for all installations of a company. */
export interface MsiEnterpriseConfig {
  server?: string
  email?: string
  password?: string
  ssoLogin?: boolean
  edition?: number
  enabledPhoneModes?: string
  defaultPhoneMode?: string
}

/** Fixed when a window's bridge object is made. */
export interface AppValues {
  platform: Platform
  /** Headers that pages add to their own requests to the PBX. */
  desktopRequestHeaders: Record<string, string>
  /** This build is for centrally managed installations. */
  isMsiBuild: boolean
}

export interface AppRequests {
  getAppInfo(): DesktopAppInfo
  /** Null where only the system's own settings decide it. */
  getLaunchOnStartup(): boolean | null
  /** The system's word for its permission; "denied" and "restricted" mean no. */
  getMicrophoneAccessStatus(): string
  getScreenSources(): ScreenSource[]
  getCustomQelmServerHost(): string | null
  getPendingProtocolAction(): ProtocolAction | null
  getMsiConfig(): MsiEnterpriseConfig
  setAccountData(accountId: string, password: string, pin: string): void
  /** Empty when nothing is stored; so is the PIN. */
  getAccountPassword(accountId: string): string
  getAccountPin(accountId: string): string
  deleteAccountData(accountId: string): void
  /** The text for page storage, readable only by this user of the system; empty when the system keeps no secrets. */
  sealText(text: string): string
  /** Empty for what somebody else sealed. */
  unsealText(sealed: string): string
  /** Whether the system lets the program type keystrokes. */
  checkRemoteDtmfAccess(): boolean
}

export interface AppNotices {
  focusMainWindow(): void
  /** Maximises the main window, or restores it. */
  toggleMaximize(): void
  closeChildWindows(closedOnUserIntent?: boolean): void
  /** Ends what would let the next person in as this user: at identity providers, at CRMs and in the portal. */
  forgetSignOns(): void
  setLanguage(language: string): void
  setLaunchOnStartup(enabled: boolean): void
  /** True once the user and the facts of the PBX are known. */
  notifyAuthStateChanged(loggedIn: boolean): void
  /** The program that is quitting waits, for up to a minute, until the page has saved what it must. */
  holdQuit(isHeld: boolean): void
  /** Types one digit, "0" to "9", into whatever application has the keyboard. */
  injectRemoteDtmf(digit: string): void
  startRemoteDtmfWatch(): void
  stopRemoteDtmfWatch(): void
}

export interface AppPushes {
  /** Frame name of a window that the program closed. */
  onChildWindowClose: [name: string]
  /** Frame name of a window that the user closed. */
  onChildWindowCloseOnUserIntent: [name: string]
  onAppQuit: []
  onSystemSuspend: []
  onSystemResume: []
  onLockScreen: []
  onUnlockScreen: []
  onThemeUpdated: [theme: OsTheme]
  /** The whole address that came back from single sign-on. */
  onHandleSso: [url: string]
  onProtocolAction: [action: ProtocolAction]
  onRemoteDtmfInjectFailed: []
}

export interface AppListeners {
  onChildWindowClose: Subscribe<AppPushes['onChildWindowClose']>
  onChildWindowCloseOnUserIntent: Subscribe<AppPushes['onChildWindowCloseOnUserIntent']>
  onAppQuit: Subscribe<AppPushes['onAppQuit']>
  onSystemSuspend: Subscribe<AppPushes['onSystemSuspend']>
  onSystemResume: Subscribe<AppPushes['onSystemResume']>
  onLockScreen: Subscribe<AppPushes['onLockScreen']>
  onUnlockScreen: Subscribe<AppPushes['onUnlockScreen']>
  /** Keeps one listener: the newest. */
  onThemeUpdated: Subscribe<AppPushes['onThemeUpdated']>
  offThemeUpdated: Unsubscribe
  onHandleSso: Subscribe<AppPushes['onHandleSso']>
  onProtocolAction: Subscribe<AppPushes['onProtocolAction']>
  onRemoteDtmfInjectFailed: Subscribe<AppPushes['onRemoteDtmfInjectFailed']>
  offRemoteDtmfInjectFailed: Unsubscribe
}
