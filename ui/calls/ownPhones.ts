// The user's own phones, as the menus that choose one list them.
import { t } from '#ui/foundation/internationalisation.ts'
import type { IconName } from '#ui/kit/icons/icons.ts'
import { Device } from '#ui/session/calls.wire.ts'
import { store } from '#ui/state/store.ts'
import { PhoneDeviceEnum } from '#ui/state/values.ts'

export interface OwnPhone {
  /** A `PhoneDevice`, or the number as it is stored. */
  choice: string
  /** Absent for one of the user's numbers. */
  device?: Device
  name: string
  /** What the phone is called in a menu. */
  text: string
  icon: IconName
}

const phone = (choice: string, device: Device, name: string, icon: IconName): OwnPhone => ({
  choice,
  device,
  name,
  text: name,
  icon,
})

/** Those that the preferences allow. */
export function ownDevices(): OwnPhone[] {
  const { useDeskphone, useSoftphone } = store.state.preferences.phone
  const { DESKPHONE, SOFTPHONE, MOBILE } = PhoneDeviceEnum
  return [
    useDeskphone && phone(DESKPHONE, Device.DEVICE_DESKPHONE, t('audio.deskphone'), 'phone'),
    useSoftphone && phone(SOFTPHONE, Device.DEVICE_SOFTPHONE, t('audio.softphone'), 'headset'),
    phone(MOBILE, Device.DEVICE_VARNOK_GO, t('audio.mobile-app'), 'smartphone'),
  ].filter((allowed) => !!allowed)
}

/** None on a PBX that can't move calls between phones. */
export function ownNumbers(): OwnPhone[] {
  if (!store.getters.isSwitchDeviceEnabled) return []
  return store.state.currentUser.mobilePhones.map(({ number, description }) => ({
    choice: number.number,
    name: number.formatedNumber,
    text: description ? `${number.formatedNumber} (${description})` : number.formatedNumber,
    icon: 'phone-incoming',
  }))
}
