// What a meeting's media connections may ask for their way through firewalls.
import type { OngoingMeetingData } from '#ui/meetings/meetings.wire.ts'

export const buildMeetingIceServers = (
  stunServers: OngoingMeetingData['ice_server_urls'],
  turnServers: OngoingMeetingData['turn_servers'],
): RTCIceServer[] => [
  ...stunServers.map((urls) => ({ urls })),
  ...turnServers.map(({ url: urls, username, credential }) => ({ urls, username, credential })),
]
