// Every change of the preferences. `INITIALIZE_…` reads what the signed-in user has saved, `SAVE_…` writes it.
import { clampVolume, loadAudio, saveAudio } from '#ui/state/preferences/audio.ts'
import { loadCallPopup, saveCallPopup, type CallPopupState } from '#ui/state/preferences/callPopup.ts'
import {
  loadPhone,
  settlePhones,
  writePhoneSetting,
  type AddressId,
  type FloorAndRoom,
} from '#ui/state/preferences/phone.ts'
import {
  clampChatFontScale,
  loadAlerts,
  loadChat,
  loadMeeting,
  loadOther,
  saveAlerts,
} from '#ui/state/preferences/sections.ts'
import type { PreferencesState } from '#ui/state/preferences/state.ts'
import { writeRecord } from '#ui/state/preferences/storedRecord.ts'
import { ContactAction, SettingsStorageService } from '#ui/foundation/settingsStorageService.ts'
import type { PhoneDevice } from '#ui/state/values.ts'
import type { SelectedTheme } from '#ui/foundation/look/themeSettings.ts'
import { session } from '#ui/state/session/session.ts'
import { engine } from '#ui/state/engines/engines.ts'

type Section = 'phone' | 'audio' | 'alerts' | 'meeting' | 'chat'

const sets =
  <Name extends Section, Field extends keyof PreferencesState[Name]>(section: Name, field: Field) =>
  (state: PreferencesState, value: PreferencesState[Name][Field]): void => {
    state[section][field] = value
  }

const setsTrigger =
  <Trigger extends keyof CallPopupState>(trigger: Trigger) =>
  (state: PreferencesState, record: CallPopupState[Trigger]): void => {
    state.modules.callPopup[trigger] = record
  }

const savesTrigger =
  (trigger: keyof CallPopupState) =>
  (state: PreferencesState): void =>
    saveCallPopup(trigger, state.modules.callPopup[trigger])

const loadsCallPopup = (state: PreferencesState): void => {
  state.modules.callPopup = loadCallPopup()
}

export const mutations = {
  INITIALIZE_PHONE: (state: PreferencesState): void => loadPhone(state.phone),
  INITIALIZE_AUDIO: (state: PreferencesState): void => loadAudio(state.audio),
  INITIALIZE_ALERTS(state: PreferencesState): void {
    state.alerts = loadAlerts()
  },
  INITIALIZE_MODULES: loadsCallPopup,
  INITIALIZE_CALL_POPUP: loadsCallPopup,
  INITIALIZE_MEETING(state: PreferencesState): void {
    state.meeting = loadMeeting()
  },
  INITIALIZE_CHAT(state: PreferencesState): void {
    state.chat = loadChat()
  },
  INITIALIZE_SEARCH(state: PreferencesState): void {
    const saved = SettingsStorageService.getDefaultContactAction(session.currentUserId)
    state.search.defaultContactAction =
      Object.values(ContactAction).find((action) => action === saved) ?? null
  },
  INITIALIZE_OTHER(state: PreferencesState): void {
    state.other = loadOther()
  },

  SAVE_AUDIO_CHANGES: (state: PreferencesState): void => saveAudio(state.audio),
  SAVE_ALERTS_CHANGES: (state: PreferencesState): void => saveAlerts(state.alerts),
  SAVE_MEETING_CHANGES: (state: PreferencesState): void => writeRecord('preferences-meeting-', state.meeting),
  SAVE_CHAT_CHANGES: (state: PreferencesState): void => writeRecord('preferences-chat-', state.chat),
  SAVE_OTHER_CHANGES: (state: PreferencesState): void => writeRecord('preferences-other-', state.other),
  SAVE_SEARCH_CHANGES(state: PreferencesState): void {
    const { currentUserId } = session
    if (currentUserId)
      SettingsStorageService.setDefaultContactAction(currentUserId, state.search.defaultContactAction)
  },
  SAVE_EMERGENCY_ADDRESS_DATA({ phone }: PreferencesState): void {
    writePhoneSetting('preferences-phone-emergency-location-', phone.selectedEmergencyAddressId)
  },
  SAVE_EMERGENCY_ADDRESS_FLOOR_AND_ROOM_OVERRIDES({ phone }: PreferencesState): void {
    writePhoneSetting('preferences-phone-emergency-location-floor-and-room-overrides-', [
      ...phone.emergencyAddressFloorAndRoomOverrides,
    ])
  },
  SAVE_CALL_POPUP_CALL_STARTED: savesTrigger('callStarted'),
  SAVE_CALL_POPUP_CALL_ANSWERED: savesTrigger('callAnswered'),
  SAVE_CALL_POPUP_CALL_FINISHED: savesTrigger('callFinished'),

  SET_CONFIRM_NUMBER_PREFERENCE: sets('phone', 'confirmNumber'),
  SET_CALL_WAITING_BEEP_PREFERENCE: sets('phone', 'callWaitingBeep'),
  SET_SHOW_FLOATING_CALL_BAR: sets('phone', 'showFloatingCallBar'),
  SET_USE_DESKPHONE: sets('phone', 'useDeskphone'),
  SET_USE_SOFTPHONE: sets('phone', 'useSoftphone'),
  SET_RINGTONE_TYPE: sets('phone', 'ringtoneType'),
  SET_CUSTOM_RINGTONE({ phone }: PreferencesState, { data, name }: { data?: string; name?: string }): void {
    phone.customRingtoneData = data ?? ''
    phone.customRingtoneName = name ?? ''
  },
  SET_CUSTOM_RINGTONE_DATA({ phone }: PreferencesState, data: string | null): void {
    phone.customRingtoneData = data ?? ''
  },
  /** Null lets the user choose again. */
  SET_PBX_FORCED_PHONE({ phone }: PreferencesState, device: PhoneDevice | null): void {
    phone.pbxForcedPhone = device
    settlePhones(phone)
  },
  SET_UPDATE_LOCATION_MODAL_SHOWN({ phone }: PreferencesState): void {
    phone.updateLocationModalShown = true
  },
  /** Null chooses none, and still counts as a choice: the user isn't asked again. */
  SET_EMERGENCY_ADDRESS({ phone }: PreferencesState, addressId: AddressId | null): void {
    phone.updateLocationModalShown = true
    phone.selectedEmergencyAddressId = addressId
  },
  /** Of the chosen address; nothing removes what was typed for it. */
  SET_EMERGENCY_ADDRESS_FLOOR_AND_ROOM_OVERRIDES({ phone }: PreferencesState, override?: FloorAndRoom): void {
    const { selectedEmergencyAddressId: id, emergencyAddressFloorAndRoomOverrides: overrides } = phone
    if (id === null) return
    if (override) overrides.set(id, override)
    else overrides.delete(id)
  },

  SET_INPUT_DEVICE: sets('audio', 'inputDevice'),
  SET_OUTPUT_DEVICE: sets('audio', 'outputDevice'),
  SET_RINGING_DEVICE: sets('audio', 'ringingDevice'),
  SET_RING_VOLUME({ audio }: PreferencesState, volume: number): void {
    audio.ringVolume = clampVolume(volume)
    engine('mediaManager').changeRingVolume(audio.ringVolume)
  },
  SET_HEADSET_DEVICE: sets('audio', 'headsetDevice'),
  SET_HEADSET_CONNECTION_STATUS: sets('audio', 'headsetConnectionStatus'),
  SET_HEADSET_INTEGRATION_ENABLED: sets('audio', 'headsetIntegrationEnabled'),

  SET_CALL_NOTIFICATION: sets('alerts', 'callNotification'),
  SET_SIGNED_IN_NOTIFICATION: sets('alerts', 'signedInNotification'),
  SET_MESSAGE_NOTIFICATION: sets('alerts', 'messageNotification'),
  SET_FOCUS_ON_INCOMING_CALL: sets('alerts', 'focusOnIncomingCall'),

  SET_CALL_POPUP_CALL_STARTED: setsTrigger('callStarted'),
  SET_CALL_POPUP_CALL_ANSWERED: setsTrigger('callAnswered'),
  SET_CALL_POPUP_CALL_FINISHED: setsTrigger('callFinished'),

  SET_SHOW_MEETING_JOIN_LINK: sets('meeting', 'showMeetingJoinLink'),
  SET_TURN_OFF_MEETING_CAMERA: sets('meeting', 'turnOffMeetingCamera'),
  SET_MUTE_MEETING_MICROPHONE: sets('meeting', 'muteMeetingMicrophone'),
  SET_NOISE_SUPPRESSION: sets('meeting', 'noiseSuppression'),
  SET_SOUND_NOTIFICATION_RAISE_HAND: sets('meeting', 'soundNotificationRaiseHand'),
  SET_HIDE_CAROUSEL_ON_SCREEN_SHARING_PREFERENCE: sets('meeting', 'hideCarouselOnScreenSharingPreference'),
  SET_SHOW_SCHEDULED_MEETING_NOTIFICATION: sets('meeting', 'scheduledMeetingNotification'),
  SET_SCHEDULED_MEETING_NOTIFICATION_MINUTES: sets('meeting', 'scheduledMeetingNotificationMinutes'),
  SET_REMIND_RECORD_ON_JOIN: sets('meeting', 'remindRecordOnJoin'),
  SET_MIRROR_MY_VIDEO: sets('meeting', 'mirrorMyVideo'),
  SET_MEETING_RECORDINGS_FOLDER_PATH: sets('meeting', 'meetingRecordingsFolderPath'),
  SET_FULLSCREEN_ON_JOIN: sets('meeting', 'fullscreenOnJoin'),

  SET_INCLUDE_THREADS_IN_TOTAL_UNREAD_COUNT: sets('chat', 'includeThreadsInTotalUnreadCount'),
  SET_CHAT_DOWNLOAD_FOLDER_PATH: sets('chat', 'chatDownloadFolderPath'),
  SET_CHAT_FONT_SIZE_SCALE({ chat }: PreferencesState, scale: number): void {
    chat.fontSizeScale = clampChatFontScale(scale)
  },

  SET_DEFAULT_CONTACT_ACTION({ search }: PreferencesState, action: ContactAction | null): void {
    search.defaultContactAction = action
  },
  SET_MEDIA_PREVIEW_ENABLED({ other }: PreferencesState, isEnabled: boolean): void {
    other.mediaPreviewEnabled = isEnabled
  },
  SET_THEME(state: PreferencesState, theme: SelectedTheme): void {
    state.selectedTheme = theme
  },
  SET_SYSTEM_SETTINGS_THEME(state: PreferencesState, follows: boolean): void {
    state.systemSettingsTheme = follows
  },
}
