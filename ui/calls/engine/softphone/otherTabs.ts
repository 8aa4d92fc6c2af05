// Tells the browser's other tabs as long as the softphone has a call in this one.
import { watch } from 'vue'
import { announceCall } from '#ui/foundation/system/callInTab.ts'
import { store } from '#ui/state/store.ts'

export function watchCallsForOtherTabs(): void {
  watch(
    () => store.state.callmanager.callSessions.some(({ sip_session }) => sip_session),
    (hasCall, _, onCleanup) =>
      hasCall && announceCall(new Promise((resolve) => onCleanup(() => resolve(undefined)))),
  )
}
