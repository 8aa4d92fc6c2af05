// The conferences as the session reaches them: it hands over what the PBX reports.
import type { Conference, BgJobReport } from '#ui/calls/engine/records/conference.ts'
import { commit, dispatcher, store } from '#ui/state/store.ts'

/** Takes somebody who is being called into a conference off the people who are picked for the next one. */
const unpick = ({ number }: BgJobReport): void =>
  commit('conferencing/REMOVE_CREATING_CONFERENCE_PARTICIPANT', { extension: number })

export const conferences = {
  get conferences(): readonly Conference[] {
    return store.state.conferencing.conferences
  },
  loadConferences: dispatcher('conferencing/loadConferences'),
  loadOccupiedConferences: dispatcher('conferencing/loadOccupiedConferences'),
  confStarted: dispatcher('conferencing/confStarted'),
  confJoin: dispatcher('conferencing/confJoin'),
  confLeave: dispatcher('conferencing/confLeave'),
  confFinished: dispatcher('conferencing/confFinished'),
  confMute: dispatcher('conferencing/confMute'),
  confTalking: dispatcher('conferencing/confTalking'),
  keepMember: (uid: string): void => commit('conferencing/CONF_KEEP_MEMBER', uid),
  updateStartConferenceBgJob(report: BgJobReport): void {
    unpick(report)
    commit('conferencing/updateStartConferenceBgJob', report)
  },
  updateAddIntoCallBgJob(report: BgJobReport): void {
    unpick(report)
    commit('conferencing/updateAddIntoCallBgJob', report)
  },
}
