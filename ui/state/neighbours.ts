// What the router asks of the store modules of meetings, which the program doesn't have. A module that is added with
// `addModule` is reached by these names without a change here.
import type { RouteLocationNormalized } from 'vue-router'

/** Actions by name, with what they take. */
export interface LaterActions {
  'meeting/initialize': []
  'meeting/setPreExpandRoute': [route: RouteLocationNormalized]
}

export interface LaterGetters {
  'ongoingmeeting/noOngoingMeeting': boolean
}
