// What travels between the program and the meeting server.

/** A function of one meeting, as the server offers it. */
export interface MeetingFeatureRecord {
  name: string
  enabled: boolean
}

export interface TurnServerRecord {
  url: string
  username: string
  credential: string
}

/** What somebody who joins a meeting is told of it: everything that its media session needs. */
export interface OngoingMeetingData {
  id: string
  /** This participant's, in this meeting. */
  uuid: string
  number: string
  name: string
  /** As "2026-03-05 14:30:00". */
  utc_date_time: string
  /** By which this participant dials in. */
  join_number: string
  dids: { did: string }[]
  host_uuid: string
  is_public: boolean
  is_external?: boolean
  vc_ws_url: string
  vss_ws_url: string
  ws_sip_url: string
  xmpp_ws_url: string
  xmpp_hostname: string
  /** For the chat and the phone registration. */
  xmpp_password: string
  ice_server_urls: string[]
  turn_servers: TurnServerRecord[]
  avatar_url: string
  features: MeetingFeatureRecord[]
  join_link?: string
}
