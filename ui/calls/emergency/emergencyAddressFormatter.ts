// An emergency address as text: on one line, or in full with the floor and the room.
import { tLabel } from '#ui/foundation/internationalisation.ts'
import type { EmergencyAddress } from '#ui/state/root/rootState.ts'
import { store } from '#ui/state/store.ts'

type MaybeAddress = EmergencyAddress | null | undefined

const present = (parts: string[]) => parts.filter(Boolean)
const zipOf = ({ zip5, zip4 }: EmergencyAddress) => present([zip5, zip4]).join('-')
const labelled = (address: MaybeAddress, text: string) =>
  address?.label ? `${address.label} (${text})`.trim() : text

function formatWithoutLabel(address: MaybeAddress): string {
  return address ? present([address.street, address.city, address.state, zipOf(address)]).join(', ') : ''
}

/** The user's own floor and room come before those that the PBX has. */
function formatFullWithoutLabel(address: MaybeAddress): string {
  if (!address) return ''
  const own = store.state.preferences.phone.emergencyAddressFloorAndRoomOverrides.get(address.id)
  const floor = own?.floor || address.floor
  const room = own?.room || address.room
  return present([
    address.street,
    floor && `${tLabel('preferences.floor')} ${floor}`,
    room && `${tLabel('preferences.room')} ${room}`,
    address.city,
    address.state,
    zipOf(address),
  ]).join(',\n')
}

export const EmergencyAddressFormatter = {
  formatWithoutLabel,
  formatFullWithoutLabel,
  formatWithLabel: (address: MaybeAddress): string => labelled(address, formatWithoutLabel(address)),
  formatFullWithLabel: (address: MaybeAddress): string => labelled(address, formatFullWithoutLabel(address)),
}
