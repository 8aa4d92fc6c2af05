// Store modules of areas that join later, as far as the root store reads and calls them. A module that is added with
// `addModule` is reached by these names without a change here.
import type { RouteLocationNormalized } from 'vue-router'

export interface LaterState {
  sms?: { newSmsView: boolean }
}

/** Actions by name, with what they take. */
export interface LaterActions {
  'sms/setSMSFooter': [text: string]
  'sms/switchNewSmsViewState': []
  'meeting/initialize': []
  'meeting/setPreExpandRoute': [route: RouteLocationNormalized]
}

export interface LaterGetters {
  'ongoingmeeting/noOngoingMeeting': boolean
  'sms/getSmsDids': readonly { number: string; label?: string }[]
  'sms/isSMSEnabled': boolean
}
