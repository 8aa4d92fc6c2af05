// Tells users who are in a meeting that they can't join another one. The notice stays until that meeting has ended.
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'

const id = 'second-meeting'

export const refuseSecondMeeting = (): string =>
  toast.error(t('meeting.no-multiple-active-meetings'), { id, timeout: Infinity })

export const forgetSecondMeeting = (): void => toast.dismiss(id)
