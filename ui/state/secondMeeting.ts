// Whoever is in a meeting can't come to another one. What tells them so goes with the meeting.
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'

const id = 'second-meeting'

export const refuseSecondMeeting = (): string =>
  toast.error(t('meeting.no-multiple-active-meetings'), { id, timeout: Infinity })

export const forgetSecondMeeting = (): void => toast.dismiss(id)
