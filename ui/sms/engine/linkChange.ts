// Changes a conversation's link to a contact, and waits until the SMS server has confirmed it.
import type { ContactUpdate } from '#ui/sms/engine/conversations.ts'
import { SMSEventsInternal } from '#ui/sms/engine/emitter.ts'
import { SmsAPI } from '#ui/sms/engine/smsApi.ts'
import { linkedEntries } from '#ui/sms/records/contactInfo.ts'
import { store } from '#ui/state/store.ts'

/** How long a change waits for its answer. The SMS server drops an invalid one without a word. */
const ANSWER_TIMEOUT_MS = 10_000

type LinkChange = Omit<ContactUpdate, 'actionId'>

/** Whether the conversation is linked as the change wants it. */
function isMade({ sessionId, source, providerId, objectId, name = '' }: LinkChange): boolean {
  const { contact_info = [] } = store.getters['sms/getConversation'](sessionId) ?? {}
  const links = linkedEntries(contact_info, source).filter((link) => link.provider_id === providerId)
  return objectId
    ? links.some((link) => link.object_id === objectId && link.name === name)
    : links.length === 0
}

/** Resolves when the answer that carries the request's own action id confirms it. */
export async function changeLink(update: LinkChange): Promise<void> {
  const ownId = crypto.randomUUID()
  const isOwn = ({ sessionId, actionId }: { sessionId: string; actionId?: string }) =>
    sessionId === update.sessionId && actionId === ownId
  const { promise, resolve, reject } = Promise.withResolvers<undefined>()
  const fail = (words: string, cause?: unknown) => reject(new Error(words, { cause }))
  const listeners = [
    SmsAPI.emitter.on(SMSEventsInternal.CONVERSATION_CONTACT_UPDATED, (change) => {
      if (isOwn(change)) resolve(undefined)
    }),
    SmsAPI.emitter.on(SMSEventsInternal.CONVERSATION_CONTACT_UPDATE_FAILED, (refusal) => {
      const { errorCode } = refusal
      if (isOwn(refusal)) fail(`link failed (errorCode=${String(errorCode)})`, errorCode)
    }),
  ]
  const timer = setTimeout(() => {
    // An answer can be lost with the link to the PBX. The synchronisation after it tells what became of the change.
    if (isMade(update)) resolve(undefined)
    else fail(`bridge timed out for session ${update.sessionId} after ${ANSWER_TIMEOUT_MS}ms`)
  }, ANSWER_TIMEOUT_MS)
  try {
    SmsAPI.updateConversationContact({ ...update, actionId: ownId })
    await promise
  } finally {
    clearTimeout(timer)
    for (const off of listeners) off()
  }
}
