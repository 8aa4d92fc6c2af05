// Saved settings in the page storage, which all pages of the program share. Every call goes to the storage at once.
import type { CallerIdType } from '#ui/foundation/values/callerId.ts'
import { parseJson, parseRecord } from '#ui/foundation/checks.ts'
import { SidebarWidth } from '#ui/foundation/look/layout.ts'
import { ThemeSettingsEnum, type ThemeSetting } from '#ui/foundation/look/themeSettings.ts'
import { pageStorage } from '#ui/foundation/pageStorage.ts'

/** Settings of the installation. */
const GlobalKey = {
  THEME: 'settings-theme',
  RESOLVED_THEME: 'settings-resolved-theme',
  LANGUAGE: 'settings-lang',
  DEVICE_IDENTIFIER: 'settings-device-identifier',
  CUSTOM_HOST: 'custom-host',
  CONFIRMED_SERVERS: 'confirmed-servers',
} as const

/** The user's id follows each of these. They outlive a sign-out: the same user finds them again. */
const UserKey = {
  DEPARTMENTS_FILTER: 'settings-dpts-filter-',
  DEFAULT_PHONE: 'settings-default-phone-',
  CONTACTS_GRID_VIEW: 'settings-contacts-grid-view-',
  SORT_CONTACTS_BY_STATUS: 'settings-sort-contacts-by-status-',
  CHAT_LIST_MODE: 'settings-chat-list-mode-',
  CHAT_COLLAPSED: 'settings-chat-collapsed-',
  DIRECTORY_LIST_MODE: 'settings-directory-list-mode-',
  LAYOUT: 'settings-layout-',
  CUSTOM_RINGTONE_NAME: 'preferences-phone-custom-ringtone-name-',
  EMERGENCY_LOCATION: 'preferences-phone-emergency-location-',
  EMERGENCY_LOCATION_OVERRIDES: 'preferences-phone-emergency-location-floor-and-room-overrides-',
  CALLER_ID: 'caller-id-',
  CALLER_ID_TYPE: 'caller-id-type-',
  EXTERNAL_CONTACTS_PAGE_SIZE: 'settings-external-contacts-page-size-',
  EXTERNAL_CONTACTS_NAME_SORT: 'settings-external-contacts-name-sort-',
  SENT_ATTENTION_REQUESTS: 'sent-attention-requests-',
} as const
type UserKey = (typeof UserKey)[keyof typeof UserKey]

const USER_DEVICE_UID = 'settings-user-device-uid-'
const AGENT_DEVICES = 'agent-audio-device-map'
const TABLE_COLUMNS = 'settings-table-columns-'
const TABLE_COLUMN_SIZING = 'settings-table-column-sizing-'

export const CallParkingModalType = {
  PARK_CALL: 'settings-call-parking-warning',
  TAKE_CALL: 'settings-take-call-warning',
} as const

/** Dialogs that a user can choose not to see again. */
export type RememberedDialog =
  | (typeof CallParkingModalType)[keyof typeof CallParkingModalType]
  | 'supervise-info'
  | 'download-unsafe-file'
  | 'logout-confirmation-modal'

export type AgentDevice = 'softphone' | 'deskphone'

/** Widths in pixels, each there once it was set. */
interface Layout {
  directoryWidth: number
  conversationsWidth: number
  threadPanelWidth: number
}

const themes: readonly string[] = Object.values(ThemeSettingsEnum)
const isThemeSetting = (text: string | null): text is ThemeSetting => text !== null && themes.includes(text)

const read = (key: UserKey, userId: string) => pageStorage.getItem(key + userId)
const write = (key: UserKey, userId: string, value: string | number | boolean) =>
  pageStorage.setItem(key + userId, String(value))

/** Changes one field of a saved record and keeps the others. */
function writeField(key: string, field: string, value: unknown): void {
  pageStorage.setItem(key, JSON.stringify({ ...parseRecord(pageStorage.getItem(key)), [field]: value }))
}

function readWidth(userId: string, field: keyof Layout): number | undefined {
  const width = parseRecord(read(UserKey.LAYOUT, userId))?.[field]
  return typeof width === 'number' ? width : undefined
}

const writeWidth = (userId: string, field: keyof Layout, width: number) =>
  writeField(UserKey.LAYOUT + userId, field, width)

/** A record whose values are all of one kind; null for anything else. */
function readTable<Value>(
  key: string,
  isValue: (value: unknown) => value is Value,
): Record<string, Value> | null {
  const record = parseRecord(pageStorage.getItem(key))
  return record && Object.values(record).every(isValue) ? (record as Record<string, Value>) : null
}

export class SettingsStorageService {
  /** A text that is no theme is dropped from the storage. */
  static getTheme(): ThemeSetting {
    const theme = pageStorage.getItem(GlobalKey.THEME)
    if (isThemeSetting(theme)) return theme
    pageStorage.removeItem(GlobalKey.THEME)
    return ThemeSettingsEnum.DEFAULT
  }

  static setTheme(theme: ThemeSetting): void {
    pageStorage.setItem(GlobalKey.THEME, theme)
  }

  /** The class that the main window wears, for the first paint of the other windows. */
  static setResolvedTheme(themeClass: string): void {
    // At the start it is the same as before, and a page's first write takes longer than all its reads.
    if (pageStorage.getItem(GlobalKey.RESOLVED_THEME) !== themeClass)
      pageStorage.setItem(GlobalKey.RESOLVED_THEME, themeClass)
  }

  static getLanguage(): string | null {
    return pageStorage.getItem(GlobalKey.LANGUAGE)
  }

  static setLanguage(language: string): void {
    pageStorage.setItem(GlobalKey.LANGUAGE, language)
  }

  /** Hears of a language that another window has saved. */
  static onLanguageSavedElsewhere(listener: () => void): void {
    addEventListener('storage', ({ key }) => {
      if (key === GlobalKey.LANGUAGE) listener()
    })
  }

  static getDeviceIdentifier(): string | null {
    return pageStorage.getItem(GlobalKey.DEVICE_IDENTIFIER)
  }

  static setDeviceIdentifier(deviceId: string): void {
    pageStorage.setItem(GlobalKey.DEVICE_IDENTIFIER, deviceId)
  }

  /** Whether somebody here has confirmed that the server is that of the e-mail domain. */
  static isServerConfirmed(domain: string, host: string): boolean {
    return parseRecord(pageStorage.getItem(GlobalKey.CONFIRMED_SERVERS))?.[`${domain} ${host}`] === true
  }

  static confirmServer(domain: string, host: string): void {
    writeField(GlobalKey.CONFIRMED_SERVERS, `${domain} ${host}`, true)
  }

  /** The server that was last typed into the sign-in form, or that the installation came with. */
  static getCustomHost(): string | null {
    return pageStorage.getItem(GlobalKey.CUSTOM_HOST)
  }

  static setCustomHost(host: string): void {
    pageStorage.setItem(GlobalKey.CUSTOM_HOST, host)
  }

  static getUserDeviceUid(host: string): string | null {
    return pageStorage.getItem(USER_DEVICE_UID + host)
  }

  static setUserDeviceUid(deviceUid: string, host: string): void {
    pageStorage.setItem(USER_DEVICE_UID + host, deviceUid)
  }

  /**
   * On which of the two the calls from queues are to ring; an agent can have another one on another server.
   * @param isAtWork on which they ring since the agent has begun work
   */
  static getAgentDevice(host: string, agentId: string, isAtWork = false): AgentDevice {
    const devices = parseRecord(pageStorage.getItem(AGENT_DEVICES))
    const chosen = devices?.[`${host}-${agentId}`]
    const device = isAtWork ? (devices?.[`${host}-${agentId} at work`] ?? chosen) : chosen
    return device === 'deskphone' ? 'deskphone' : 'softphone'
  }

  static setAgentDevice(host: string, agentId: string, device: AgentDevice, isAtWork = false): void {
    writeField(AGENT_DEVICES, `${host}-${agentId}${isAtWork ? ' at work' : ''}`, device)
  }

  static getDepartmentsFilter(userId: string): string | null {
    return read(UserKey.DEPARTMENTS_FILTER, userId)
  }

  static setDepartmentsFilter(userId: string, department: string): void {
    write(UserKey.DEPARTMENTS_FILTER, userId, department)
  }

  /** A calling device, or the user's own number through which calls go. */
  static getDefaultPhone(userId: string): string | null {
    return read(UserKey.DEFAULT_PHONE, userId)
  }

  static setDefaultPhone(userId: string, phone: string): void {
    write(UserKey.DEFAULT_PHONE, userId, phone)
  }

  static getContactsGridView(userId: string): boolean {
    return read(UserKey.CONTACTS_GRID_VIEW, userId) === 'true'
  }

  static setContactsGridView(userId: string, isGrid: boolean): void {
    write(UserKey.CONTACTS_GRID_VIEW, userId, isGrid)
  }

  static getSortingContactsByStatus(userId: string): boolean {
    return (read(UserKey.SORT_CONTACTS_BY_STATUS, userId) ?? 'true') === 'true'
  }

  static setSortingContactsByStatus(userId: string, isByStatus: boolean): void {
    write(UserKey.SORT_CONTACTS_BY_STATUS, userId, isByStatus)
  }

  static getChatListMode(userId: string): number {
    return Number(read(UserKey.CHAT_LIST_MODE, userId))
  }

  static setChatListMode(userId: string, mode: number): void {
    write(UserKey.CHAT_LIST_MODE, userId, mode)
  }

  /** The mode that the user chose last, as text. */
  static getIsChatCollapsed(userId: string): string | null {
    return read(UserKey.CHAT_COLLAPSED, userId)
  }

  static setIsChatCollapsed(userId: string, mode: number): void {
    write(UserKey.CHAT_COLLAPSED, userId, mode)
  }

  static getDirectoryListMode(userId: string): number {
    return Number(read(UserKey.DIRECTORY_LIST_MODE, userId))
  }

  static setDirectoryListMode(userId: string, mode: number): void {
    write(UserKey.DIRECTORY_LIST_MODE, userId, mode)
  }

  static getDirectorySidebarWidth(userId: string): number | undefined {
    return readWidth(userId, 'directoryWidth')
  }

  static setDirectorySidebarWidth(userId: string, width: number): void {
    writeWidth(userId, 'directoryWidth', width)
  }

  static getConversationsSidebarWidth(userId: string): number | undefined {
    return readWidth(userId, 'conversationsWidth')
  }

  static setConversationsSidebarWidth(userId: string, width: number): void {
    writeWidth(userId, 'conversationsWidth', width)
  }

  static getThreadPanelWidth(userId: string): number {
    return readWidth(userId, 'threadPanelWidth') || SidebarWidth.threadSidebarMinWidth
  }

  static setThreadPanelWidth(userId: string, width: number): void {
    writeWidth(userId, 'threadPanelWidth', width)
  }

  /** False once the user has asked not to see the dialog again. */
  static getShowingModalEnabled(userId: string, dialog: RememberedDialog): boolean {
    return parseRecord(pageStorage.getItem(`${dialog}-${userId}`))?.modalEnabled !== false
  }

  static setShowingModalEnabled(userId: string, dialog: RememberedDialog, isEnabled: boolean): void {
    writeField(`${dialog}-${userId}`, 'modalEnabled', isEnabled)
  }

  static getCustomRingtone(userId: string): { name: string } | undefined {
    const name = read(UserKey.CUSTOM_RINGTONE_NAME, userId)
    return name === null ? undefined : { name }
  }

  static setCustomRingtone(userId: string, ringtone: { name: string } | null): void {
    if (ringtone) write(UserKey.CUSTOM_RINGTONE_NAME, userId, ringtone.name)
    else pageStorage.removeItem(UserKey.CUSTOM_RINGTONE_NAME + userId)
  }

  /** The id of the chosen address. */
  static getEmergencyLocationPreference(userId: string): string | number | null {
    const id = parseJson(read(UserKey.EMERGENCY_LOCATION, userId))
    return typeof id === 'string' || typeof id === 'number' ? id : null
  }

  /** Null for none. */
  static setEmergencyLocationPreference(userId: string, id: string | number | null): void {
    write(UserKey.EMERGENCY_LOCATION, userId, JSON.stringify(id))
  }

  /** Floors and rooms by address, as JSON text. */
  static getEmergencyLocationFloorAndRoomOverridesPreference(userId: string): string | null {
    return read(UserKey.EMERGENCY_LOCATION_OVERRIDES, userId)
  }

  static setEmergencyLocationFloorAndRoomOverridesPreference(userId: string, overrides: string): void {
    write(UserKey.EMERGENCY_LOCATION_OVERRIDES, userId, overrides)
  }

  static getPermanentCallerId(userId: string): string | null {
    return read(UserKey.CALLER_ID, userId)
  }

  /** Empty for none. */
  static setPermanentCallerId(userId: string, callerId: string): void {
    write(UserKey.CALLER_ID, userId, callerId)
  }

  static getPermanentCallerIdType(userId: string): string | null {
    return read(UserKey.CALLER_ID_TYPE, userId)
  }

  static setPermanentCallerIdType(userId: string, type: CallerIdType | ''): void {
    write(UserKey.CALLER_ID_TYPE, userId, type)
  }

  static getExternalContactsPageSize(userId: string): number | null {
    const size = Number(read(UserKey.EXTERNAL_CONTACTS_PAGE_SIZE, userId))
    return Number.isFinite(size) && size > 0 ? size : null
  }

  static setExternalContactsPageSize(userId: string, pageSize: number): void {
    write(UserKey.EXTERNAL_CONTACTS_PAGE_SIZE, userId, pageSize)
  }

  static getExternalContactsNameSort(userId: string): string | null {
    return read(UserKey.EXTERNAL_CONTACTS_NAME_SORT, userId)
  }

  static setExternalContactsNameSort(userId: string, direction: string): void {
    write(UserKey.EXTERNAL_CONTACTS_NAME_SORT, userId, direction)
  }

  /** Which columns of a table are shown. */
  static getTableColumnVisibility(userId: string, tableId: string): Record<string, boolean> | null {
    return readTable(`${TABLE_COLUMNS}${tableId}-${userId}`, (value) => typeof value === 'boolean')
  }

  static setTableColumnVisibility(
    userId: string,
    tableId: string,
    visibility: Record<string, boolean>,
  ): void {
    pageStorage.setItem(`${TABLE_COLUMNS}${tableId}-${userId}`, JSON.stringify(visibility))
  }

  /** Widths of a table's columns, in pixels. */
  static getTableColumnSizing(userId: string, tableId: string): Record<string, number> | null {
    return readTable(`${TABLE_COLUMN_SIZING}${tableId}-${userId}`, (value) => typeof value === 'number')
  }

  static setTableColumnSizing(userId: string, tableId: string, sizing: Record<string, number>): void {
    pageStorage.setItem(`${TABLE_COLUMN_SIZING}${tableId}-${userId}`, JSON.stringify(sizing))
  }

  /** When each extension was last asked for attention, in milliseconds since the epoch. */
  static getSentAttentionRequests(userId: string): Map<string, number> {
    const pairs = parseJson(read(UserKey.SENT_ATTENTION_REQUESTS, userId))
    const isPair = (pair: unknown): pair is [string, number] =>
      Array.isArray(pair) && typeof pair[0] === 'string' && typeof pair[1] === 'number'
    return new Map(Array.isArray(pairs) ? pairs.filter(isPair) : [])
  }

  static setSentAttentionRequests(userId: string, sent: ReadonlyMap<string, number>): void {
    write(UserKey.SENT_ATTENTION_REQUESTS, userId, JSON.stringify([...sent]))
  }
}
