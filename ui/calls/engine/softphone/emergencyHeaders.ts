// Where a call for help comes from, as the softphone tells it to the PBX.
import { getEmergencyLocationDeskphoneVariables } from '#ui/session/requests/callCommands.ts'

const EmergencyLocationHeaders = {
  ID: 'Emergency-Address-ID',
  FLOOR: 'Emergency-Floor-Number',
  ROOM: 'Emergency-Room-Number',
} as const

/** Header lines for the INVITE; none for any other call. */
export function getSIPExtraHeaders(number: string): string[] {
  const location = getEmergencyLocationDeskphoneVariables(number)
  const headers = [
    [EmergencyLocationHeaders.ID, location._EMERGENCY_ADDRESS_ID],
    [EmergencyLocationHeaders.FLOOR, location._EMERGENCY_FLOOR_NUMBER],
    [EmergencyLocationHeaders.ROOM, location._EMERGENCY_ROOM_NUMBER],
  ]
  // A line break in what the user has typed would begin a header of its own.
  return headers.flatMap(([name, value]) => (value ? `${name}: ${value.replace(/\p{Cc}/gu, '')}` : []))
}
