// Dial-outs into conferences: the PBX reports their progress, the conference's member list shows it.
import type { ConferencingState as State } from '#ui/calls/engine/conferencing/state.ts'
import { BgJob, Conference, isParticipant, type BgJobReport } from '#ui/calls/engine/records/conference.ts'
import { BgJobState } from '#ui/session/calls.wire.ts'

const conferenceOf = ({ conferences }: State, { conf_number }: BgJobReport) =>
  conferences.find(({ number }) => number === conf_number)

export const dialOutMutations = {
  /** Progress of bringing somebody in at the start of a conference, which may be the first that is heard of it. */
  updateStartConferenceBgJob(state: State, report: BgJobReport): void {
    const conference = conferenceOf(state, report)
    if (!conference) {
      if (report.state_text === 'Hangup') return
      const starting = new Conference({ number: report.conf_number })
      starting.participants.push(new BgJob(report))
      state.conferences.push(starting)
      return
    }
    const member = conference.participants.find(({ cid }) => cid === report.number)
    if (member && !isParticipant(member)) {
      Object.assign(member, { state: report.state, state_text: report.state_text })
      return
    }
    // The last report of a job comes after its member has joined, or has left again.
    if (member && report.state >= BgJobState.COMPLETED) return
    conference.removeMembers((other) => other === member)
    conference.participants.push(new BgJob(report))
  },

  /** Progress of adding somebody to a running call. */
  updateAddIntoCallBgJob(state: State, report: BgJobReport): void {
    const conference = conferenceOf(state, report)
    if (!conference) return
    const { id, number, state_text } = report
    const member = conference.participants.find((one) =>
      isParticipant(one) ? one.isActive && one.cid === number : one.id === id || one.cid === number,
    )
    if (member) {
      if (!isParticipant(member)) Object.assign(member, { id, state: report.state, state_text })
      return
    }
    const left = conference.participants.find(
      (one) => isParticipant(one) && one.leftReason && one.cid === number,
    )
    if (left && report.state >= BgJobState.COMPLETED) return
    conference.removeMembers((other) => other === left)
    conference.participants.push(new BgJob(report))
  },
}
