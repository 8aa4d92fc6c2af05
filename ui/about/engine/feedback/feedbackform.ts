// What the user has written into the feedback forms, and its sending; both outlive the forms. It lies outside the
// store, which the feedback window doesn't have.
import { reactive, shallowReactive } from 'vue'
import {
  listMetadata,
  staffMetadata,
  trovanicMetadata,
  type FeedbackAuthor,
} from '#ui/about/engine/feedback/metadata.ts'
import { submitFeedback, submitTrovanicFeedback } from '#ui/about/engine/feedback/submitters.ts'
import { FeedbackType, type Feedback } from '#ui/about/maker.wire.ts'
import { toError } from '#ui/foundation/checks.ts'
import { keepForm } from '#ui/foundation/drafts.ts'
import { onEnd } from '#ui/foundation/endings.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'

type Answers = Omit<Feedback, 'user' | 'metadata'>

const noAnswers: Answers = {
  type: FeedbackType.BUG,
  product: 0,
  message: '',
  location: '',
  attention: '',
  when: '',
  benefit: '',
}

/** Shallow, so that files stay what the browser gave. */
export const feedbackform = shallowReactive({
  feedbackForm: reactive<Answers>({ ...noAnswers }),
  feedbackFiles: [] as File[],
  trovanicFeedback: '',
  /** Cancels the submission that is on its way. */
  sending: null as AbortController | null,
})

keepForm(
  'feedback',
  () => {
    const { feedbackForm, feedbackFiles, trovanicFeedback } = feedbackform
    return { feedbackForm, feedbackFiles, trovanicFeedback }
  },
  (left) => {
    Object.assign(feedbackform.feedbackForm, left.feedbackForm)
    feedbackform.trovanicFeedback = left.trovanicFeedback
  },
)

/** Counts sign-outs: what was sent before one has nothing to say after it. */
let signOuts = 0

export const isFullFormEmpty = (): boolean =>
  feedbackform.feedbackFiles.length === 0 &&
  JSON.stringify(feedbackform.feedbackForm) === JSON.stringify(noAnswers)

export function resetFullForm(): void {
  Object.assign(feedbackform.feedbackForm, noAnswers)
  feedbackform.feedbackFiles = []
}

export function resetSimpleForm(): void {
  feedbackform.trovanicFeedback = ''
}

export function resetFeedback(): void {
  signOuts++
  abortSending()
  resetFullForm()
  resetSimpleForm()
}

onEnd('user', resetFeedback)

export function abortSending(): void {
  feedbackform.sending?.abort()
  feedbackform.sending = null
}

export function sendFullForm(author: FeedbackAuthor): Promise<boolean> {
  const { name = '', email = '' } = author.currentUser
  const metadata = listMetadata(staffMetadata(author))
  const feedback = { ...feedbackform.feedbackForm, user: { name, email }, metadata }
  return send((signal) => submitFeedback(feedback, feedbackform.feedbackFiles, signal), resetFullForm)
}

export function sendSimpleForm(author: FeedbackAuthor): Promise<boolean> {
  const metadata = trovanicMetadata(author)
  return send(
    (signal) => submitTrovanicFeedback(feedbackform.trovanicFeedback, metadata, signal),
    resetSimpleForm,
  )
}

/** Tells the user how it went, and the caller whether it arrived. */
async function send(submit: (signal: AbortSignal) => Promise<void>, reset: () => void): Promise<boolean> {
  const own = (feedbackform.sending = new AbortController())
  const signOutsBefore = signOuts
  const failure = await submit(own.signal).then(() => null, toError)
  if (signOuts !== signOutsBefore) return false
  // After a Cancel the next submission may be on its way already.
  if (feedbackform.sending === own) feedbackform.sending = null
  const reason = own.signal.aborted ? 'Aborted' : failure?.message
  if (reason !== undefined) {
    toast.error(t('feedback-form.failed-to-send-feedback') + reason, { timeout: Infinity })
    return false
  }
  reset()
  toast.success(t('feedback-form.submitted-successfully'))
  return true
}
