// The user wants to leave the meeting.
import { engine } from '#ui/state/engines/engines.ts'

export const askToLeave = (): Promise<void> => engine('meetingSession').leaveServices()
