// A question about a meeting that stays in view until it is answered.
import { t } from '#ui/foundation/internationalisation.ts'
// The toast's component is loaded from the start, since toasts are placed by the height that they have when they come.
import ConfirmationToast from '#ui/kit/feedback/ConfirmationToast.vue'
import { toast } from '#ui/kit/feedback/toast.ts'

interface Question {
  title: string
  message: string
  /** The text of the button that accepts; empty where there is nothing to accept. */
  confirmButtonText: string
  onAccept(): unknown
  onDecline(): unknown
}

export function askInToast(meetingNumber: string, question: Question): void {
  const declineButtonText = t(question.confirmButtonText ? 'common.cancel' : 'common.close')
  toast.custom(
    ConfirmationToast,
    { ...question, declineButtonText },
    { id: meetingNumber, timeout: Infinity, position: 'top-center' },
  )
}
