// A change of a conversation's link, waited for.
import type { ContactUpdate } from '#ui/sms/engine/conversations.ts'
import { SMSEventsInternal } from '#ui/sms/engine/emitter.ts'
import { SmsAPI } from '#ui/sms/engine/smsApi.ts'

/** The SMS server drops an update that it finds invalid, without a word. */
const ANSWER_TIMEOUT_MS = 10_000

/** Resolves when the answer that carries the request's own action id confirms it. */
export async function changeLink(update: Omit<ContactUpdate, 'actionId'>): Promise<void> {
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
  const timer = setTimeout(
    fail,
    ANSWER_TIMEOUT_MS,
    `bridge timed out for session ${update.sessionId} after ${ANSWER_TIMEOUT_MS}ms`,
  )
  try {
    SmsAPI.updateConversationContact({ ...update, actionId: ownId })
    await promise
  } finally {
    clearTimeout(timer)
    for (const off of listeners) off()
  }
}
