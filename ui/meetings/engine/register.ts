// Adds the meeting service, its store module and the user's meeting to the page. What speaks to a server loads when needed.
import { keepForm } from '#ui/foundation/drafts.ts'
import { onEnd } from '#ui/foundation/endings.ts'
import { tellOtherTabs } from '#ui/foundation/system/otherTabs.ts'
import { meeting } from '#ui/meetings/engine/meeting.store.ts'
import { meetingSession } from '#ui/meetings/engine/session/meetingSession.ts'
import { newScheduledMeeting } from '#ui/meetings/records/scheduleForm.ts'
import { shouldReconnect } from '#ui/session/identity/reconnect.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import type { Meetings } from '#ui/state/engines/meetings.ts'
import { addModule, commit, store } from '#ui/state/store.ts'

let service: Promise<typeof import('#ui/meetings/engine/service/index.ts')> | undefined

const meetings: Meetings = {
  async initialize() {
    service ??= import('#ui/meetings/engine/service/index.ts')
    const { initialize } = await service
    initialize()
  },
  leaveServices: () => meetingSession.leaveServices(),
  clearMeetingInvites: () => commit('meeting/SET_FIELDS', { meetingInvitations: [] }),
}

addModule('meeting', meeting)
keepForm(
  'meeting',
  () => {
    const { scheduledMeetingForm, recurringMeetingForm, schedulingParticipants, typedGuests, editedMeeting } =
      store.state.meeting
    return { scheduledMeetingForm, recurringMeetingForm, schedulingParticipants, typedGuests, editedMeeting }
  },
  (form) => commit('meeting/SET_FIELDS', form),
  // Only a form in which the user has changed something is kept. Otherwise a meeting that was only looked at would stand
  // there days later in place of a new one.
  ({ scheduledMeetingForm: form, schedulingParticipants: people, typedGuests, editedMeeting }) => {
    const began = editedMeeting ?? { form: { ...newScheduledMeeting(), date: form.date }, people: [] }
    const isAsItBegan = JSON.stringify([form, people]) === JSON.stringify([began.form, began.people])
    return !isAsItBegan || Object.values(typedGuests).some(Boolean)
  },
)
onEnd('link', () => void service?.then(({ cleanup }) => cleanup()))
// A meeting goes on when the link to the PBX is lost, since it has links of its own.
onEnd('link', () => shouldReconnect() || meetingSession.leaveServices())
onEnd('user', () => meetingSession.leaveServices())
registerEngine('meetings', meetings)
registerEngine('meetingSession', meetingSession)
tellOtherTabs('session-with-meeting', () => meetingSession.isInMeeting && !store.state.socket.userLoggedOut)
