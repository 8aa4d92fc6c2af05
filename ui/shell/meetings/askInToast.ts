// A question about a meeting that stays in view until it is answered.
import { t } from '#ui/foundation/internationalisation.ts'
// At hand from the start: toasts are placed by the height that they have when they come.
import ConfirmationToast from '#ui/kit/feedback/ConfirmationToast.vue'
import { toast } from '#ui/kit/feedback/toast.ts'

interface Question {
  title: string
  message: string
  /** Without it there is nothing to accept. */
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
