// Saves the subjects of calls, which the PBX keeps.
import { answersInOrder } from '#ui/session/requests/answersInOrder.ts'
import { updateCallSubject } from '#ui/session/requests/callRequests.ts'

const askInOrder = answersInOrder('got-call-subject-update-response')

/** Saves a call's subject, and tells whether the PBX has taken it. */
export const saveCallSubject = (cdrUid: string, subject: string): Promise<boolean> =>
  askInOrder(() => updateCallSubject(cdrUid, subject))
