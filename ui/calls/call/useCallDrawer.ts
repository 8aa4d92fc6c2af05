// What the drawer under a call with one party holds, and how much room it takes.
import { computed, ref, watch } from 'vue'
import { CallContext } from '#ui/calls/commands/callCommand.ts'
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { isExternalCall } from '#ui/calls/info/callState.ts'
import { useWindowHeight } from '#ui/calls/useWindowHeight.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { DirectorySelectionMode } from '#ui/state/values.ts'

const SMALL_SCREEN_HEIGHT = 785
const WINDOW_HEIGHT_THRESHOLD = 970
/** How much of the window's height the drawer leaves free, in a high window and in a lower one. */
const LARGE_WINDOW_OFFSET = 610
const SMALL_WINDOW_OFFSET = 510
/** The height of the line that names the queue or the ring group. */
const GROUP_LINE = 30

export function useCallDrawer(session: () => CallSession) {
  const chosen = ref<CallContext>(CallContext.CHAT)
  const context = computed(() => (session().supervisedTransfer ? CallContext.TRANSFER : chosen.value))
  const hasForm = computed(() => context.value !== CallContext.CHAT)

  /** A queue call has its feedback form in the chat's place. */
  const shouldShowDrawer = computed(() => {
    if (session().wrapup) return false
    return (
      hasForm.value || !(store.getters.isChatDisabled || session().isQueueCall || isExternalCall(session()))
    )
  })

  const windowHeight = useWindowHeight()
  const isScreenSmall = computed(() => windowHeight.value < SMALL_SCREEN_HEIGHT)
  const calculatedDrawerHeight = computed(() => {
    const offset = windowHeight.value > WINDOW_HEIGHT_THRESHOLD ? LARGE_WINDOW_OFFSET : SMALL_WINDOW_OFFSET
    return windowHeight.value - offset - (session().isQueueCall || session().isERGCall ? GROUP_LINE : 0)
  })

  const drawerExpanded = ref(false)
  watch(
    [hasForm, shouldShowDrawer, isScreenSmall],
    ([isForm, isShown, isSmall], [, , wasSmall]) => {
      // A low window has room for the form or the call. One that has grown shows both again.
      if (isSmall || wasSmall || !isShown) drawerExpanded.value = isSmall && isForm && isShown
    },
    { immediate: true },
  )

  function returnToDefaultContext(): void {
    chosen.value = CallContext.CHAT
  }

  function toggle(form: CallContext): void {
    chosen.value = chosen.value === form ? CallContext.CHAT : form
    if (context.value === CallContext.ADD_USER)
      void dispatch('setSelectionMode', DirectorySelectionMode.ADD_TO_ONGOING_CALL)
  }

  // However an attended transfer ends, its form has done its work.
  watch(() => session().supervisedTransfer, returnToDefaultContext)
  watch(
    () => store.state.activeTab,
    (section) => section && returnToDefaultContext(),
  )

  return {
    context,
    shouldShowDrawer,
    isScreenSmall,
    calculatedDrawerHeight,
    drawerExpanded,
    toggle,
    returnToDefaultContext,
  }
}
