// Every change of the preferences' state.
import type { SelectedTheme } from '#ui/foundation/look/themeSettings.ts'
import { loadAudio } from '#ui/state/preferences/audio.ts'
import { loadPhone, settlePhones, type FloorAndRoom } from '#ui/state/preferences/phone.ts'
import { readSaved } from '#ui/state/preferences/saved.ts'
import type { PreferencesState } from '#ui/state/preferences/state.ts'
import { sections, type Section } from '#ui/state/preferences/table.ts'
import type { PhoneDevice } from '#ui/state/values.ts'

export const mutations = {
  /** Loads what the signed-in user has saved. */
  INITIALIZE(state: PreferencesState): void {
    for (const section of sections) if (section !== 'audio') Object.assign(state[section], readSaved(section))
    loadAudio(state.audio)
    loadPhone(state.phone)
  },
  INITIALIZE_AUDIO: (state: PreferencesState): void => loadAudio(state.audio),

  /** For the actions `set…`, which save it, too. */
  SET_PREFERENCE(
    state: PreferencesState,
    { section, name, value }: { section: Section; name: string; value: unknown },
  ): void {
    Object.assign(state[section], { [name]: value })
  },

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
  SET_HEADSET_CONNECTION_STATUS({ audio }: PreferencesState, status: string): void {
    audio.headsetConnectionStatus = status
  },

  SET_UPDATE_LOCATION_MODAL_SHOWN({ phone }: PreferencesState): void {
    phone.updateLocationModalShown = true
  },
  /** Null chooses none, and still counts as a choice: the user isn't asked again. */
  SET_EMERGENCY_ADDRESS({ phone }: PreferencesState, addressId: string | null): void {
    phone.updateLocationModalShown = true
    phone.selectedEmergencyAddressId = addressId
  },
  /** Sets the floor and the room of the chosen address. Without an override, both are removed. */
  SET_EMERGENCY_ADDRESS_FLOOR_AND_ROOM_OVERRIDES({ phone }: PreferencesState, override?: FloorAndRoom): void {
    const { selectedEmergencyAddressId: id, emergencyAddressFloorAndRoomOverrides: overrides } = phone
    if (id === null) return
    if (override) overrides.set(id, override)
    else overrides.delete(id)
  },

  SET_THEME(state: PreferencesState, theme: SelectedTheme): void {
    state.selectedTheme = theme
  },
  SET_SYSTEM_SETTINGS_THEME(state: PreferencesState, follows: boolean): void {
    state.systemSettingsTheme = follows
  },
}
