// What the phone's preferences have beyond the table: a phone that the PBX forces, the ringtone's own sound, the
// emergency location and the permanent caller ID.
import { hasTexts, listOrEmpty, parseJson } from '#ui/foundation/checks.ts'
import { SettingsStorageService } from '#ui/foundation/settingsStorageService.ts'
import { CallerIdType } from '#ui/foundation/values/callerId.ts'
import { readSaved } from '#ui/state/preferences/saved.ts'
import type { PreferencesState } from '#ui/state/preferences/state.ts'
import { session } from '#ui/state/session/session.ts'
import type { PhoneDevice } from '#ui/state/values.ts'

export interface FloorAndRoom {
  floor: string
  room: string
}

export interface OwnPhoneState {
  selectedEmergencyAddressId: string | null
  emergencyAddressFloorAndRoomOverrides: Map<string, FloorAndRoom>
  storedPreferencesLoaded: boolean
  /** In this sign-in the user was asked for a location, or chose one. */
  updateLocationModalShown: boolean
  /** The caller ID for all calls; empty for none. */
  callerId: string
  callerIdType: CallerIdType
  /** The one device that the PBX allows, whatever the user has chosen; null while it forces none. */
  pbxForcedPhone: PhoneDevice | null
  /** The sound as a data URL. */
  customRingtoneData: string
  customRingtoneName: string
}

export const ownPhoneState = (): OwnPhoneState => ({
  selectedEmergencyAddressId: null,
  emergencyAddressFloorAndRoomOverrides: new Map(),
  storedPreferencesLoaded: false,
  updateLocationModalShown: false,
  callerId: '',
  callerIdType: CallerIdType.CALLER_ID,
  pbxForcedPhone: null,
  customRingtoneData: '',
  customRingtoneName: '',
})

/** Loads what the signed-in user has saved. */
export function loadPhone(phone: PreferencesState['phone']): void {
  const userId = session.currentUserId
  const settings = SettingsStorageService
  const callerId = settings.permanentCallerId(userId).get() ?? ''
  const isProjectCode = settings.permanentCallerIdType(userId).get() === CallerIdType.PROJECT_CODE
  Object.assign(phone, {
    customRingtoneName: settings.customRingtoneName(userId).get() ?? '',
    selectedEmergencyAddressId: settings.emergencyLocation(userId).get(),
    emergencyAddressFloorAndRoomOverrides: readOverrides(settings.floorAndRoomOverrides(userId).get()),
    callerId,
    callerIdType: callerId && isProjectCode ? CallerIdType.PROJECT_CODE : CallerIdType.CALLER_ID,
    storedPreferencesLoaded: true,
  } satisfies Partial<OwnPhoneState>)
  settlePhones(phone)
}

/** Which phones may be used: the one that the PBX forces, or those that the user has chosen. */
export function settlePhones(phone: PreferencesState['phone']): void {
  const { pbxForcedPhone: forced } = phone
  const chosen = readSaved('phone')
  Object.assign(phone, {
    useDeskphone: forced ? forced === 'deskphone' : chosen.useDeskphone,
    useSoftphone: forced ? forced === 'softphone' : chosen.useSoftphone,
  })
}

function readOverrides(text: string | null): Map<string, FloorAndRoom> {
  const overrides = new Map<string, FloorAndRoom>()
  for (const entry of listOrEmpty(parseJson(text))) {
    const [id, override] = listOrEmpty(entry)
    if ((typeof id === 'string' || typeof id === 'number') && hasTexts(override, 'floor', 'room'))
      overrides.set(String(id), { floor: override.floor, room: override.room })
  }
  return overrides
}
