// Adds the meeting service and its store module to the page. What speaks to the server loads with the first session.
import { meeting } from '#ui/meetings/engine/meeting.store.ts'
import { engine, registerEngine } from '#ui/state/engines/engines.ts'
import type { Meetings } from '#ui/state/engines/meetings.ts'
import { addModule, commit } from '#ui/state/store.ts'

let service: Promise<typeof import('#ui/meetings/engine/service/index.ts')> | undefined

const meetings: Meetings = {
  async initialize() {
    service ??= import('#ui/meetings/engine/service/index.ts')
    const { initialize } = await service
    initialize()
  },
  async leaveServices() {
    await engine('meetingSession')?.leaveServices()
  },
  clearMeetingInvites: () => commit('meeting/SET_FIELDS', { meetingInvitations: [] }),
  cleanup: () => void service?.then(({ cleanup }) => cleanup()),
}

addModule('meeting', meeting)
registerEngine('meetings', meetings)
