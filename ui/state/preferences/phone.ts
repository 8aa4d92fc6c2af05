// The user's phone preferences: calling devices, ringtone, emergency location, permanent caller ID.
import { CallerIdType } from '#ui/foundation/values/callerId.ts'
import { hasTexts, parseJson } from '#ui/foundation/checks.ts'
import { RingtoneType } from '#ui/foundation/values/ringtone.ts'
import { SettingsStorageService } from '#ui/foundation/settingsStorageService.ts'
import type { PhoneDevice } from '#ui/state/values.ts'
import { session } from '#ui/state/session/session.ts'

export type AddressId = string | number

export interface FloorAndRoom {
  floor: string
  room: string
}

export interface PhonePreferences {
  /** Asks before a number that comes from a browser or another program is dialled. */
  confirmNumber: boolean
  selectedEmergencyAddressId: AddressId | null
  emergencyAddressFloorAndRoomOverrides: Map<AddressId, FloorAndRoom>
  storedPreferencesLoaded: boolean
  /** In this sign-in the user was asked for a location, or chose one. */
  updateLocationModalShown: boolean
  /** The caller ID for all calls; empty for none. */
  callerId: string
  callerIdType: CallerIdType
  callWaitingBeep: boolean
  showFloatingCallBar: boolean
  useDeskphone: boolean
  useSoftphone: boolean
  /** The one device that the PBX allows, whatever the user has chosen; null while it forces none. */
  pbxForcedPhone: PhoneDevice | null
  ringtoneType: RingtoneType
  /** The sound as a data URL. */
  customRingtoneData: string
  customRingtoneName: string
}

export const phoneDefaults = (): PhonePreferences => ({
  confirmNumber: false,
  selectedEmergencyAddressId: null,
  emergencyAddressFloorAndRoomOverrides: new Map(),
  storedPreferencesLoaded: false,
  updateLocationModalShown: false,
  callerId: '',
  callerIdType: CallerIdType.CALLER_ID,
  callWaitingBeep: true,
  showFloatingCallBar: true,
  useDeskphone: true,
  useSoftphone: true,
  pbxForcedPhone: null,
  ringtoneType: RingtoneType.DEFAULT,
  customRingtoneData: '',
  customRingtoneName: '',
})

/** Switches that this module writes itself, each under a key of its own. */
export type PhoneFlagKey =
  | 'preferences-phone-confirm-number-'
  | 'preferences-phone-call-waiting-beep-'
  | 'preferences-phone-use-deskphone-'
  | 'preferences-phone-use-softphone-'

/** Null where the user has never chosen. */
export function readStoredPhoneFlag(key: PhoneFlagKey): boolean | null {
  const stored = localStorage.getItem(key + session.currentUserId)
  return stored === null ? null : stored !== 'false'
}

type PhoneKey =
  | PhoneFlagKey
  | 'preferences-phone-emergency-location-'
  | 'preferences-phone-emergency-location-floor-and-room-overrides-'

/** Without a signed-in user there is nobody to save it for. */
export function writePhoneSetting(key: PhoneKey, value: unknown): void {
  if (session.currentUserId) localStorage.setItem(key + session.currentUserId, JSON.stringify(value))
}

export function loadPhone(phone: PhonePreferences): void {
  const userId = session.currentUserId
  const settings = SettingsStorageService
  const callerId = settings.getPermanentCallerId(userId) ?? ''
  const callerIdType = settings.getPermanentCallerIdType(userId)
  Object.assign(phone, {
    confirmNumber: settings.getPhoneConfirmNumberPreference(userId),
    callWaitingBeep: settings.getCallWaitingBeepPreference(userId),
    showFloatingCallBar: settings.getShowFloatingCallBarPreference(userId),
    ringtoneType: settings.getRingtoneTypePreference(userId),
    customRingtoneName: settings.getCustomRingtone(userId)?.name ?? '',
    selectedEmergencyAddressId: settings.getEmergencyLocationPreference(userId),
    emergencyAddressFloorAndRoomOverrides: readOverrides(
      settings.getEmergencyLocationFloorAndRoomOverridesPreference(userId),
    ),
    callerId,
    callerIdType:
      callerId && callerIdType === CallerIdType.PROJECT_CODE
        ? CallerIdType.PROJECT_CODE
        : CallerIdType.CALLER_ID,
    storedPreferencesLoaded: true,
  } satisfies Partial<PhonePreferences>)
  settlePhones(phone)
}

/** Which phones may be used: the one that the PBX forces, or those that the user has chosen. */
export function settlePhones(phone: PhonePreferences): void {
  const { pbxForcedPhone: forced } = phone
  phone.useDeskphone = forced
    ? forced === 'deskphone'
    : (readStoredPhoneFlag('preferences-phone-use-deskphone-') ?? true)
  phone.useSoftphone = forced
    ? forced === 'softphone'
    : (readStoredPhoneFlag('preferences-phone-use-softphone-') ?? true)
}

function readOverrides(text: string | null): Map<AddressId, FloorAndRoom> {
  const entries = parseJson(text)
  const overrides = new Map<AddressId, FloorAndRoom>()
  for (const entry of Array.isArray(entries) ? (entries as unknown[]) : []) {
    if (!Array.isArray(entry)) continue
    const [id, override] = entry as unknown[]
    if ((typeof id === 'string' || typeof id === 'number') && hasTexts(override, 'floor', 'room'))
      overrides.set(id, { floor: override.floor, room: override.room })
  }
  return overrides
}
