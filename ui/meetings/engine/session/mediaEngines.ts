// The five parts that carry a meeting. They load when the user first joins one.
import * as audio from '#ui/meetings/engine/audio/index.ts'
import * as chat from '#ui/meetings/engine/chat/index.ts'
import * as recording from '#ui/meetings/engine/recording/index.ts'
import * as screens from '#ui/meetings/engine/screens/index.ts'
import type { MeetingEngine } from '#ui/meetings/engine/session/joinedMeeting.ts'
import * as video from '#ui/meetings/engine/video/index.ts'

/** The parts in the order in which they are left: a recording ends while there is still something to record. */
export const mediaEngines: readonly MeetingEngine[] = [recording, audio, video, screens, chat]

/** Loads the parts' libraries before the user joins, which would otherwise compete with the first pictures. */
export const loadLibraries = (): Promise<unknown> =>
  Promise.all([
    import('#ui/calls/engine/softphone/sipAgent.ts'),
    import('#ui/meetings/engine/chat/chatRoom.ts'),
  ])
