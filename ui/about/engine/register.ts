// Adds the usage report to the page, and ends unsent feedback with the session of whoever wrote it.
import { watch } from 'vue'
import { resetFeedback } from '#ui/about/engine/feedback/feedbackform.ts'
import { sendReport } from '#ui/about/engine/usageReport.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import { store } from '#ui/state/store.ts'

registerEngine('usageReport', { sendReport })

watch(
  () => store.state.socket.userLoggedOut,
  (isSignedOut) => {
    if (isSignedOut) resetFeedback()
  },
  { flush: 'sync' },
)
