// Where the services of a running meeting are, on whichever host a client has come by.

export const MeetingPath = {
  ROOM: '/meeting-room',
  SCREENS: '/meeting-screens',
  SIP: '/meeting-sip',
  XMPP: '/meeting-xmpp',
  AVATARS: '/meeting-avatars/',
  FILES: '/meeting-files/',
  CALENDARS: '/meeting-calendars/',
} as const

/** The chat's domain is a name only: nobody looks it up. */
export const XMPP_DOMAIN = 'meeting.larkfield.test'
