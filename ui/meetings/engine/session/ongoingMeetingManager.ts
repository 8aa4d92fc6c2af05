// Joins a meeting and leaves it again. One at a time, and each start belongs to one joining.
import { t } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { onSleep } from '#ui/foundation/system/sleep.ts'
import { useConfirmDialog, type ConfirmOptions } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { useMeetingChatStore } from '#ui/meetings/engine/session/chatStore.ts'
import { updateVideoDevices } from '#ui/meetings/engine/session/devices.ts'
import { buildMeetingIceServers } from '#ui/meetings/engine/session/iceServers.ts'
import { followJoinWishes } from '#ui/meetings/engine/session/joinWishes.ts'
import type { JoinedMeeting, MeetingEngine } from '#ui/meetings/engine/session/joinedMeeting.ts'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { setCameraEnabled } from '#ui/meetings/engine/session/ownCamera.ts'
import { AudioStates, useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import { useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'
import { keepReadMarks } from '#ui/meetings/engine/session/readMarks.ts'
import { useRecordingStore } from '#ui/meetings/engine/session/recordingStore.ts'
import { useScreensStore } from '#ui/meetings/engine/session/screensStore.ts'
import { useVideoRoomStore } from '#ui/meetings/engine/session/videoRoomStore.ts'
import { useNetworkStatsStore } from '#ui/meetings/engine/quality/networkStatsStore.ts'
import { LeaveMeetingModalState } from '#ui/meetings/engine/meetingState.ts'
import type { OngoingMeetingData } from '#ui/meetings/meetings.wire.ts'
import type { JoinChoice } from '#ui/state/engines/meetingSession.ts'
import { pinia } from '#ui/state/pinia.ts'
import { currentRoute, openRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { forgetSecondMeeting, refuseSecondMeeting } from '#ui/state/secondMeeting.ts'
import { commit, store } from '#ui/state/store.ts'

/** Who joins. A colleague is known by the session. */
interface Joiner {
  displayName: string
  email: string
  /** A guest's, as a data address. */
  picture?: string | undefined
  choice?: JoinChoice | undefined
  isExternal: boolean
}

interface Joining {
  end: AbortController
  /** Once they have begun. */
  engines: readonly MeetingEngine[]
}

const ongoing = useOngoingMeetingStore(pinia)
const ownSide = useOwnSideStore(pinia)
const participants = useParticipantsStore(pinia)

let current: Joining | undefined
let leaving: Promise<void> | undefined

/** Two meetings at one desk would hear each other. */
let isInOtherTab = false
// A guest's form shows without it.
void import('#ui/foundation/system/otherTabs.ts').then(({ followOtherTabs, tellOtherTabs }) => {
  tellOtherTabs('meeting', () => ongoing.isInMeeting)
  followOtherTabs('meeting', (isSo) => {
    isInOtherTab = isSo
    if (!isSo) forgetSecondMeeting()
  })
})

const loadMediaEngines = () => import('#ui/meetings/engine/session/mediaEngines.ts')

/** Whoever is about to join needn't wait for it then. After a failure the joining tries again, and tells the user. */
export const prepareMeeting = (): Promise<unknown> =>
  loadMediaEngines()
    .then(({ loadLibraries }) => loadLibraries())
    .catch(() => undefined)

/** Refuses with a word to the user while there is a meeting. */
export function mayJoin(): boolean {
  if (!current && !isInOtherTab) return true
  refuseSecondMeeting()
  return false
}

export async function joinMeetingServices(
  data: OngoingMeetingData,
  { displayName, email, picture, choice, isExternal }: Joiner,
): Promise<void> {
  const joining: Joining = { end: new AbortController(), engines: [] }
  current = joining
  const isCurrent = () => current === joining
  if (leaving) await leaving
  if (!isCurrent()) return

  ongoing.$reset()
  ongoing.$patch({ meetingData: data, isExternalJoin: isExternal })
  const { extension } = store.state.currentUser
  participants.addOrUpdateParticipant({
    uuid: data.uuid,
    displayName,
    email,
    extension,
    avatar: picture,
    internalUser: !isExternal,
  })
  const meeting: JoinedMeeting = {
    data,
    displayName,
    isExternal,
    iceServers: buildMeetingIceServers(data.ice_server_urls, data.turn_servers),
    get isMicrophoneWanted() {
      return choice?.microphone ?? false
    },
    signal: joining.end.signal,
  }
  // One that is on stays on. It may also be on for the page before another meeting.
  const isCameraWanted = choice?.camera ?? false
  if (isCameraWanted !== ownSide.cameraEnabled) void setCameraEnabled(isCameraWanted)
  // A reload, or the window's end.
  window.addEventListener('pagehide', () => void leaveServices(), { signal: joining.end.signal })
  const stayAwake = onSleep(() => joining.engines.forEach((engine) => engine.rest?.()))
  joining.end.signal.addEventListener('abort', stayAwake)
  keepReadMarks(joining.end.signal)
  void openLive()
  // Not everybody comes by the page that asks for them.
  void updateVideoDevices()
  void followJoinWishes(meeting.signal)

  try {
    const { mediaEngines } = await loadMediaEngines()
    if (!isCurrent()) return
    joining.engines = mediaEngines
  } catch (error) {
    logger.media.error('The media session could not be loaded', { error: String(error) })
    if (!isCurrent()) return
    toast.error(t('meeting.failed-to-join-meeting'))
    void leaveServices()
  }
  void runEach(joining.engines, (engine) => engine.join(meeting))
}

/** A question that goes with the meeting: the next one is another one's. */
export const askInMeeting = (question: ConfirmOptions): Promise<boolean> =>
  useConfirmDialog().confirm(question, current?.end.signal)

export function yieldSound(isTaken: boolean): void {
  for (const engine of current?.engines ?? []) engine.yieldSound?.(isTaken)
}

async function openLive(): Promise<void> {
  const from = currentRoute()
  if (from && !ongoing.isExternalJoin && !from.name.startsWith(RouteNames.MEETING))
    commit('meeting/SET_FIELDS', { preExpandRoute: { ...from } })
  await openRoute({ name: RouteNames.MEETING_LIVE })
}

/** One that fails stops no other. Each is called before this returns. */
async function runEach(
  engines: readonly MeetingEngine[],
  run: (engine: MeetingEngine) => unknown,
): Promise<void> {
  const runs = engines.map(async (engine) => {
    await run(engine)
  })
  for (const result of await Promise.allSettled(runs))
    if (result.status === 'rejected')
      logger.media.error('A part of the meeting failed', { error: String(result.reason) })
}

/** One promise for all who want to leave. Microphone and camera are free when this returns. */
export function leaveServices(why: 'left' | 'ended' = 'left'): Promise<void> {
  const joining = current
  if (joining) {
    current = undefined
    joining.end.abort()
    forgetSecondMeeting()
    const before = leaving
    const own = Promise.all([before, leave(joining, why)]).then(() => {
      if (leaving === own) leaving = undefined
    })
    leaving = own
  }
  return leaving ?? Promise.resolve()
}

async function leave({ engines }: Joining, why: 'left' | 'ended'): Promise<void> {
  void setCameraEnabled(false)
  closeDialogs()
  const left = runEach(engines, (engine) => engine.leave())
  ongoing.meetingLeftOrEnded = why
  // Whoever is elsewhere, or has signed out, stays there.
  if (!ongoing.isExternalJoin && currentRoute()?.name === RouteNames.MEETING_LIVE)
    void openRoute({ name: RouteNames.MEETING_CREATE })
  await left
  clearMeeting()
}

function clearMeeting(): void {
  const { meetingData, meetingLeftOrEnded, isExternalJoin } = ongoing
  ongoing.$reset()
  // The page on which a guest ends names it.
  if (isExternalJoin) ongoing.$patch({ meetingData, meetingLeftOrEnded, isExternalJoin })
  ownSide.$patch({
    microphoneEnabled: false,
    audioState: AudioStates.AudioDisconnected,
    pushToTalkEnabled: false,
    noiseSuppressionEnabled: false,
    pinnedParticipant: '',
    displayedParticipant: '',
  })
  participants.$reset()
  for (const useStore of [
    useMeetingChatStore,
    useScreensStore,
    useRecordingStore,
    useVideoRoomStore,
    useNetworkStatsStore,
  ])
    useStore(pinia).$reset()
  commit('meeting/SET_FIELDS', { meetingShortcutsEnabled: false })
}

/** At once: the others take a while to learn that the user has gone. */
function closeDialogs(): void {
  commit('meeting/SET_FIELDS', {
    leaveMeetingModalActive: LeaveMeetingModalState.INACTIVE,
    screenShareModalActive: false,
  })
}
