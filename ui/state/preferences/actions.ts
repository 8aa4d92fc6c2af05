// What the rest of the page does with the preferences: 'preferences/' and one of these names.
import { until } from '@vueuse/core'
import type { MsiEnterpriseConfig } from '#host/types/app.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { logger } from '#ui/foundation/logger.ts'
import { mutations } from '#ui/state/preferences/mutations.ts'
import {
  readStoredPhoneFlag,
  writePhoneSetting,
  type AddressId,
  type FloorAndRoom,
} from '#ui/state/preferences/phone.ts'
import type { RingtoneType } from '#ui/foundation/values/ringtone.ts'
import type { PreferencesState } from '#ui/state/preferences/state.ts'
import { SettingsStorageService, type ContactAction } from '#ui/foundation/settingsStorageService.ts'
import { commits, type ActionContext } from '#ui/state/operations.ts'
import { CallerIdState, PhoneDeviceEnum, type PhoneDevice } from '#ui/state/values.ts'
import { commit as commitToStore, dispatch } from '#ui/state/store.ts'
import { session } from '#ui/state/session/session.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'

type Mutations = typeof mutations
type Context = ActionContext<PreferencesState, Mutations>

interface CustomRingtone {
  /** A data URL. */
  data?: string
  /** The file's name. */
  name?: string
}

/** The devices start processes of their own, which would hold up the first screen. */
const FIRST_SCREEN_MS = 2000

/** The user's id follows. */
const RINGTONE_SETTING = 'custom_ringtone_data_'

/** An action that is the mutation and no more. */
const only = commits<Mutations>()

export const actions = {
  /** Loads what the user who has just signed in has saved. What depends on the devices follows. */
  init({ state, commit }: Context): void {
    commit('INITIALIZE_PHONE')
    commit('INITIALIZE_AUDIO')
    commit('INITIALIZE_ALERTS')
    commit('INITIALIZE_MODULES')
    commit('INITIALIZE_MEETING')
    commit('INITIALIZE_CHAT')
    commit('INITIALIZE_SEARCH')
    commit('INITIALIZE_OTHER')
    desktopAPI?.setChatDownloadFolderPath(state.chat.chatDownloadFolderPath)
    const { callerId, callerIdType } = state.phone
    if (callerId) {
      commitToStore('setCallerIDPrefix', callerId)
      commitToStore('setCallerIDType', callerIdType)
      void dispatch('saveCallerIdState', CallerIdState.ALL_CALLS)
    }
    void dispatch('preferences/applyMsiPhoneDefaults')
    void dispatch('preferences/loadCustomRingtoneData')
    void dispatch('preferences/loadDevices')
  },

  async loadDevices({ commit }: Context): Promise<void> {
    const userId = session.currentUserId
    // A call wants the devices that the user chose, and can come at once.
    const isCalling = () => engine('callManager').callSessions.length > 0
    await until(isCalling).toBe(true, { timeout: FIRST_SCREEN_MS })
    if (userId !== session.currentUserId) return
    // Asks for the microphone, which may take as long as the user likes.
    await engine('mediaManager').loadMediaDevices()
    if (userId === session.currentUserId) commit('INITIALIZE_AUDIO')
  },

  initializeAudio: only('INITIALIZE_AUDIO'),
  initializeModules: only('INITIALIZE_MODULES'),
  initializeCallPopup: only('INITIALIZE_CALL_POPUP'),

  /** A centrally managed installation brings phones for users who have not chosen any. */
  async applyMsiPhoneDefaults(): Promise<void> {
    if (!desktopAPI?.isMsiBuild) return
    const userId = session.currentUserId
    const config: MsiEnterpriseConfig = await desktopAPI.getMsiConfig().catch((error: unknown) => {
      logger.app.warn('The phones of this installation are not known', { error: String(error) })
      return {}
    })
    if (!userId || userId !== session.currentUserId) return
    const { enabledPhoneModes, defaultPhoneMode } = config
    if (enabledPhoneModes !== undefined) {
      const enabled = enabledPhoneModes.split(',').map(phoneMode)
      if (readStoredPhoneFlag('preferences-phone-use-deskphone-') === null)
        await dispatch('preferences/setUseDeskphone', enabled.includes(PhoneDeviceEnum.DESKPHONE))
      if (readStoredPhoneFlag('preferences-phone-use-softphone-') === null)
        await dispatch('preferences/setUseSoftphone', enabled.includes(PhoneDeviceEnum.SOFTPHONE))
    }
    const phone = phoneMode(defaultPhoneMode ?? '')
    if (phone && !SettingsStorageService.getDefaultPhone(userId))
      SettingsStorageService.setDefaultPhone(userId, phone)
  },

  /** The PBX lets the user call with this device only, until it says otherwise. */
  setPbxForcedPhone({ commit }: Context, phone: string): void {
    const device = phoneMode(phone)
    if (device) commit('SET_PBX_FORCED_PHONE', device)
  },
  restorePhonePreferences({ commit }: Context): void {
    commit('SET_PBX_FORCED_PHONE', null)
  },

  setConfirmNumberPreference({ commit }: Context, confirms: boolean): void {
    commit('SET_CONFIRM_NUMBER_PREFERENCE', confirms)
    writePhoneSetting('preferences-phone-confirm-number-', confirms)
  },
  setCallWaitingBeepPreference({ commit }: Context, isEnabled: boolean): void {
    commit('SET_CALL_WAITING_BEEP_PREFERENCE', isEnabled)
    writePhoneSetting('preferences-phone-call-waiting-beep-', isEnabled)
  },
  setShowFloatingCallBar({ commit }: Context, isEnabled: boolean): void {
    commit('SET_SHOW_FLOATING_CALL_BAR', isEnabled)
    SettingsStorageService.setShowFloatingCallBarPreference(session.currentUserId, isEnabled)
  },
  /** Kept for later while the PBX forces a device. */
  setUseDeskphone({ state, commit }: Context, isEnabled: boolean): void {
    if (!state.phone.pbxForcedPhone) commit('SET_USE_DESKPHONE', isEnabled)
    writePhoneSetting('preferences-phone-use-deskphone-', isEnabled)
  },
  setUseSoftphone({ state, commit }: Context, isEnabled: boolean): void {
    if (!state.phone.pbxForcedPhone) commit('SET_USE_SOFTPHONE', isEnabled)
    writePhoneSetting('preferences-phone-use-softphone-', isEnabled)
  },
  setRingtoneType({ commit }: Context, type: RingtoneType): void {
    commit('SET_RINGTONE_TYPE', type)
    SettingsStorageService.setRingtoneTypePreference(session.currentUserId, type)
  },

  /** No sound removes the one that is saved. Fails when the user's database does. */
  async setCustomRingtone({ commit }: Context, { data = '', name = '' }: CustomRingtone): Promise<void> {
    const userId = session.currentUserId
    const database = DatabaseServiceFactory.get()
    // The sound first: when that fails, the old one keeps its own name.
    if (data) await database.setSettingValue(RINGTONE_SETTING + userId, data)
    else await database.deleteSettingValue(RINGTONE_SETTING + userId)
    SettingsStorageService.setCustomRingtone(userId, data ? { name } : null)
    if (userId === session.currentUserId) commit('SET_CUSTOM_RINGTONE', { data, name })
  },
  /** A sound without a name was left behind when its saving ended half way. */
  async loadCustomRingtoneData({ state, commit }: Context): Promise<void> {
    const userId = session.currentUserId
    let data: string | null = null
    try {
      // The sign-in may still be opening it.
      const database = await DatabaseServiceFactory.create()
      if (userId !== session.currentUserId) return
      data = await database.getSettingValue(RINGTONE_SETTING + userId)
      if (userId !== session.currentUserId) return
      if (data && !state.phone.customRingtoneName) {
        data = null
        await database.deleteSettingValue(RINGTONE_SETTING + userId)
      }
    } catch (error) {
      logger.app.warn('The custom ringtone cannot be read', { error: String(error) })
    }
    if (userId === session.currentUserId) commit('SET_CUSTOM_RINGTONE_DATA', data)
  },

  markUpdateLocationModalAsShown: only('SET_UPDATE_LOCATION_MODAL_SHOWN'),
  saveEmergencyAddressChanges({ commit }: Context, addressId: AddressId | null): void {
    commit('SET_EMERGENCY_ADDRESS', addressId)
    commit('SAVE_EMERGENCY_ADDRESS_DATA')
  },
  /** Two empty texts remove what was typed for the chosen address. */
  saveEmergencyAddressFloorAndRoomOverrides({ commit }: Context, override: FloorAndRoom): void {
    const isEmpty = !override.floor && !override.room
    commit('SET_EMERGENCY_ADDRESS_FLOOR_AND_ROOM_OVERRIDES', isEmpty ? undefined : override)
    commit('SAVE_EMERGENCY_ADDRESS_FLOOR_AND_ROOM_OVERRIDES')
  },

  setInputDevice: only('SET_INPUT_DEVICE'),
  setOutputDevice: only('SET_OUTPUT_DEVICE'),
  setRingingDevice: only('SET_RINGING_DEVICE'),
  setRingVolume({ commit }: Context, volume: number): void {
    commit('SET_RING_VOLUME', volume)
    commit('SAVE_AUDIO_CHANGES')
  },
  /** Takes the product name. It lasts once `saveAudioChanges` follows. */
  setHeadsetDevice({ state, commit }: Context, device: string): void {
    const previous = state.audio.headsetDevice
    commit('SET_HEADSET_DEVICE', device)
    engine('headset').onHeadsetDeviceChanged(previous, device)
  },
  setHeadsetConnectionStatus: only('SET_HEADSET_CONNECTION_STATUS'),
  setHeadsetIntegrationEnabled: only('SET_HEADSET_INTEGRATION_ENABLED'),
  saveAudioChanges: only('SAVE_AUDIO_CHANGES'),

  setCallNotification: only('SET_CALL_NOTIFICATION'),
  setSignedInNotification: only('SET_SIGNED_IN_NOTIFICATION'),
  setMessageNotification: only('SET_MESSAGE_NOTIFICATION'),
  setFocusOnIncomingCall: only('SET_FOCUS_ON_INCOMING_CALL'),
  saveAlertsChanges: only('SAVE_ALERTS_CHANGES'),

  setCallPopupCallStartedConfig: only('SET_CALL_POPUP_CALL_STARTED'),
  setCallPopupCallAnsweredConfig: only('SET_CALL_POPUP_CALL_ANSWERED'),
  setCallPopupCallFinishedConfig: only('SET_CALL_POPUP_CALL_FINISHED'),
  saveCallPopupCallStartedChanges: only('SAVE_CALL_POPUP_CALL_STARTED'),
  saveCallPopupCallAnsweredChanges: only('SAVE_CALL_POPUP_CALL_ANSWERED'),
  saveCallPopupCallFinishedChanges: only('SAVE_CALL_POPUP_CALL_FINISHED'),

  setShowMeetingJoinLink: only('SET_SHOW_MEETING_JOIN_LINK'),
  setTurnOffMeetingCamera: only('SET_TURN_OFF_MEETING_CAMERA'),
  setMuteMeetingMicrophone: only('SET_MUTE_MEETING_MICROPHONE'),
  setNoiseSuppression: only('SET_NOISE_SUPPRESSION'),
  setSoundNotificationRaiseHand: only('SET_SOUND_NOTIFICATION_RAISE_HAND'),
  setHideCarouselOnScreenSharingPreference: only('SET_HIDE_CAROUSEL_ON_SCREEN_SHARING_PREFERENCE'),
  setShowScheduledMeetingNotification: only('SET_SHOW_SCHEDULED_MEETING_NOTIFICATION'),
  setScheduledMeetingNotificationMinutes: only('SET_SCHEDULED_MEETING_NOTIFICATION_MINUTES'),
  setRemindRecordOnJoin: only('SET_REMIND_RECORD_ON_JOIN'),
  setMirrorMyVideo: only('SET_MIRROR_MY_VIDEO'),
  setFullscreenOnJoin: only('SET_FULLSCREEN_ON_JOIN'),
  setMeetingRecordingsFolderPath: only('SET_MEETING_RECORDINGS_FOLDER_PATH'),
  saveMeetingChanges: only('SAVE_MEETING_CHANGES'),

  setIncludeThreadsInTotalUnreadCount: only('SET_INCLUDE_THREADS_IN_TOTAL_UNREAD_COUNT'),
  setChatFontSizeScale({ commit }: Context, scale: number): void {
    commit('SET_CHAT_FONT_SIZE_SCALE', scale)
    commit('SAVE_CHAT_CHANGES')
  },
  /** The host downloads there at once. It lasts once `saveChatChanges` follows. */
  setChatDownloadFolderPath({ commit }: Context, path: string): void {
    commit('SET_CHAT_DOWNLOAD_FOLDER_PATH', path)
    desktopAPI?.setChatDownloadFolderPath(path)
  },
  saveChatChanges: only('SAVE_CHAT_CHANGES'),

  setDefaultContactAction({ commit }: Context, action: ContactAction | null): void {
    commit('SET_DEFAULT_CONTACT_ACTION', action)
    commit('SAVE_SEARCH_CHANGES')
  },
  setMediaPreviewEnabled({ commit }: Context, isEnabled: boolean): void {
    commit('SET_MEDIA_PREVIEW_ENABLED', isEnabled)
    commit('SAVE_OTHER_CHANGES')
  },
  saveOtherChanges: only('SAVE_OTHER_CHANGES'),

  setTheme: only('SET_THEME'),
  setSystemSettingsTheme: only('SET_SYSTEM_SETTINGS_THEME'),
}

/** The device that an administrator's text names, however it is written. */
function phoneMode(text: string): PhoneDevice | null {
  const mode = text.trim().toLowerCase()
  return mode === PhoneDeviceEnum.SOFTPHONE || mode === PhoneDeviceEnum.DESKPHONE ? mode : null
}
