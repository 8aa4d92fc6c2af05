// Adds the usage report and the unsent feedback to the page.
import { watch } from 'vue'
import { resetFeedback } from '#ui/about/engine/feedback/feedbackform.ts'
import { sendReport } from '#ui/about/engine/usageReport.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import { store } from '#ui/state/store.ts'

export const feedback = { resetFeedback }
export const usageReport = { sendReport }

registerEngine('feedback', feedback)
registerEngine('usageReport', usageReport)

// What was written outlasts a lost link, but nobody else who signs in then may find it.
let authorId = ''
watch(
  () => store.state.currentUser.user_id,
  (userId) => {
    if (!userId) return
    if (authorId && userId !== authorId) resetFeedback()
    authorId = userId
  },
)
