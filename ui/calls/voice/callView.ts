// When the voice screen shows a call in place of its section, and which. The root's `activeTab` is null meanwhile.
import { computed, onMounted, onUnmounted, watch } from 'vue'
import type { ActiveCallContactData } from '#ui/calls/engine/callmanager/state.ts'
import type { Call } from '#ui/calls/engine/records/call.ts'
import { holdFocus, isWriting } from '#ui/kit/keys/heldFocus.ts'
import { openRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { NavigationTab, VoiceTabSection } from '#ui/state/values.ts'

/**
 * The PBX may report the end of a call before it reports that the call was parked. What the user has parked is waited
 * for longer: a busy page hears of both late.
 */
const PARKING_REPORT_MS = { own: 10_000, others: 1000 }

export const selectedCall = computed(
  (): ActiveCallContactData =>
    store.state.callmanager.activeCallContactData ?? { extension: '', userId: '', callId: '' },
)

const selectedSession = () => store.getters['callmanager/getCallSessionByUid'](selectedCall.value.callId)

/** An anonymous caller has no number, and a call that the PBX hasn't reported no id. */
const isCallSelected = () => !!(selectedCall.value.extension || selectedCall.value.callId)

export const isCallViewShown = computed(() => isCallSelected() && store.getters.activeTab === null)

/** No other call takes the screen from the form that the user is filling in. */
export const isCurrentCallInWrapUp = (): boolean => !!selectedSession()?.wrapup

/** The call has come into view by itself while the user was writing. */
let hasInterrupted = false

export function selectCall({ uid, crmCallId, cdr_uid }: Call, extension: string): void {
  const selection = { extension, userId: '', callId: uid, crmCallId, callCdrUid: cdr_uid }
  hasInterrupted = false
  void dispatch('callmanager/saveActiveCallContactData', selection)
  void dispatch('setActiveTab', null)
}

export function exitCallView(section: VoiceTabSection): void {
  if (isCallViewShown.value) void dispatch('setActiveTab', section)
}

function selectFirstActiveCall(): void {
  const { callSessions } = store.state.callmanager
  const session = callSessions.find(({ softphone_options }) => !softphone_options.onHold) ?? callSessions[0]
  if (!session) return
  const { uid, connectedNum } = session.call
  const extension = uid ? connectedNum : selectedCall.value.extension
  if (!uid && !extension) return
  selectCall(session.call, extension)
  hasInterrupted = isWriting()
}

function whenGrown(list: () => readonly unknown[], answer: () => void): void {
  watch(
    () => list().length,
    (length, former) => length > former && answer(),
  )
}

/** Comes after the screen has followed its route, which leaves the call view: with a call it opens on that call. */
export function useCallView({ onNewCall }: { onNewCall: () => void }): void {
  onMounted(() => isCallViewShown.value || selectFirstActiveCall())
  onUnmounted(() => isCallSelected() && dispatch('setActiveTab', null))

  // The chat beside a call would take what the user writes elsewhere, and send it to the other party.
  holdFocus(() => hasInterrupted || !!selectedSession()?.ringing)

  function handleNewCall(): void {
    onNewCall()
    if (store.state.activeNavigationTab === NavigationTab.VOICE && !isCurrentCallInWrapUp())
      selectFirstActiveCall()
  }
  whenGrown(() => store.state.callmanager.callSessions, handleNewCall)

  let shownCallEndedAt = 0
  watch(isCallViewShown, () => {
    if (!selectedCall.value.extension) shownCallEndedAt = Date.now()
  })
  // When the shown call ends, the one that goes on takes its place: its state and its hang-up stay in view.
  watch(isCallViewShown, () => isCallSelected() || selectFirstActiveCall())
  whenGrown(
    () => store.state.callmanager.parkedCalls,
    () => {
      const isOwn =
        store.state.callmanager.parkedCalls.at(-1)?.parker_num === store.state.currentUser.extension
      const patience = PARKING_REPORT_MS[isOwn ? 'own' : 'others']
      if (!isCallViewShown.value && Date.now() - shownCallEndedAt > patience) return
      exitCallView(VoiceTabSection.PARKED_CALLS)
      void openRoute({ name: RouteNames.VOICE_PARKED_CALLS_ALL })
    },
  )
}
