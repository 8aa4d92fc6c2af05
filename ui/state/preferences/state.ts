// The state of the preferences module: one section for each page of the settings.
import { audioDefaults, type AudioPreferences } from '#ui/state/preferences/audio.ts'
import { callPopupDefaults, type CallPopupState } from '#ui/state/preferences/callPopup.ts'
import { phoneDefaults, type PhonePreferences } from '#ui/state/preferences/phone.ts'
import {
  alertDefaults,
  chatDefaults,
  meetingDefaults,
  otherDefaults,
  type AlertPreferences,
  type ChatPreferences,
  type MeetingPreferences,
  type OtherPreferences,
} from '#ui/state/preferences/sections.ts'
import type { ContactAction } from '#ui/foundation/settingsStorageService.ts'
import type { SelectedTheme } from '#ui/foundation/look/themeSettings.ts'

export interface PreferencesState {
  phone: PhonePreferences
  audio: AudioPreferences
  alerts: AlertPreferences
  modules: { callPopup: CallPopupState }
  meeting: MeetingPreferences
  chat: ChatPreferences
  /** What a click on a contact does; null asks every time. */
  search: { defaultContactAction: ContactAction | null }
  other: OtherPreferences
  /** The look in use; empty until the first choice is applied. */
  selectedTheme: SelectedTheme | ''
  /** The user follows the operating system's look. */
  systemSettingsTheme: boolean
}

export const preferencesState = (): PreferencesState => ({
  phone: phoneDefaults(),
  audio: audioDefaults(),
  alerts: alertDefaults(),
  modules: { callPopup: callPopupDefaults() },
  meeting: meetingDefaults(),
  chat: chatDefaults(),
  search: { defaultContactAction: null },
  other: otherDefaults(),
  selectedTheme: '',
  systemSettingsTheme: false,
})
