// Dial-outs into conferences: the PBX reports their progress, the conference's member list shows it.
import type { BgJobReport, ConferenceMember } from '#ui/state/neighbours.ts'
import type { RootState } from '#ui/state/root/rootState.ts'
import { laterState } from '#ui/state/store.ts'
import { engine } from '#ui/state/engines/engines.ts'

/** From the first of them on a job has ended. */
export const BgJobState = { COMPLETED: 4, FAILED: 5 } as const

const isJob = ({ leftReason }: ConferenceMember) => leftReason === undefined
const hasLeft = ({ leftReason }: ConferenceMember) => typeof leftReason === 'string'

export const conferenceJobMutations = {
  /** Progress of bringing somebody in at the start of a conference. */
  updateStartConferenceBgJob(_: RootState, report: BgJobReport): void {
    const records = engine('conferenceRecords')
    const { conferencing } = laterState()
    if (!records || !conferencing) return
    const { conf_number: number, state, state_text } = report
    const conference = conferencing.conferences.find((entry) => entry.number === number)
    if (!conference) {
      if (state_text === 'Hangup') return
      const participants = [records.createBgJob(report)]
      conferencing.conferences.push(records.createConference({ name: '', number, participants }))
      return
    }
    const member = conference.participants.find(({ cid }) => cid === report.number)
    if (member && isJob(member)) Object.assign(member, { state, state_text })
    else if (!member || !hasLeft(member) || state < BgJobState.COMPLETED)
      conference.participants = [
        ...conference.participants.filter((other) => other !== member),
        records.createBgJob(report),
      ]
  },

  /** Progress of adding somebody to a running call. */
  updateAddIntoCallBgJob(_: RootState, report: BgJobReport): void {
    const records = engine('conferenceRecords')
    const conference = laterState().conferencing?.conferences.find(
      ({ number }) => number === report.conf_number,
    )
    if (!records || !conference) return
    const { id, number, state, state_text } = report
    const member = conference.participants.find(
      (entry) => (isJob(entry) || entry.isActive) && (entry.id === id || entry.cid === number),
    )
    if (member) {
      Object.assign(member, { id, state, state_text })
      return
    }
    const left = conference.participants.find((entry) => hasLeft(entry) && entry.cid === number)
    if (left && state >= BgJobState.COMPLETED) return
    conference.participants = [
      ...conference.participants.filter((entry) => entry !== left),
      records.createBgJob(report),
    ]
  },
}
