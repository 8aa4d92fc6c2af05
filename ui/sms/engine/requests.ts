// Sends requests to the SMS server and finds the one that a reply answers, since a refusal may not say what it is
// about.
import { hasForm } from '#ui/foundation/forms.ts'
import { logger } from '#ui/foundation/logger.ts'
import { send } from '#ui/session/link/link.ts'
import { perLink } from '#ui/session/link/perLink.ts'
import { replyForms } from '#ui/sms/engine/frames.ts'
import { inTurn } from '#ui/sms/engine/storage.ts'
import { SMSActions, type SmsRefusal, type SmsReplies, type SmsRequests } from '#ui/sms/sms.wire.ts'

interface Answering<Reply> {
  actionid?: string
  /** In milliseconds. After it the request counts as refused, but an answer that comes later is still taken. */
  timeout?: number
  answered?(reply: Reply): unknown
  refused?(refusal: SmsRefusal): unknown
}

interface Waiting extends Answering<never> {
  action: string
  sessionId?: string
  timer?: ReturnType<typeof setTimeout>
  isLate?: boolean
}

export type ReplyFrame = SmsRefusal & { action: SMSActions; actionid?: string; uid?: string }

/** The requests that wait for an answer, the oldest first. */
const outstanding = perLink(() => new Set<Waiting>())

export const isAwaited = (action: keyof SmsReplies): boolean =>
  [...outstanding()].some((one) => one.action === action)

/** Sends a request that is answered by events, or not at all. */
export function tell<Action extends keyof SmsRequests>(action: Action, fields: SmsRequests[Action]): void {
  send({ action, ...fields })
}

/** Sends a request and waits for its reply. Both callbacks take their turn with whatever else changes the local store. */
export function ask<Action extends keyof SmsReplies>(
  action: Action,
  fields: SmsRequests[Action],
  answering: Answering<SmsReplies[Action]>,
): void {
  const sessionId = 'session_id' in fields ? fields.session_id : undefined
  const waiting: Waiting = { action, sessionId, ...answering }
  outstanding().add(waiting)
  if (waiting.timeout)
    waiting.timer = setTimeout(() => {
      waiting.isLate = true
      void inTurn(action, () => waiting.refused?.({}))
    }, waiting.timeout)
  send({ action, ...fields, actionid: answering.actionid })
}

/**
 * Replies to these requests say expressly that they were carried out. Any other was carried out unless its reply says
 * otherwise.
 */
const CONFIRMED: readonly SMSActions[] = [SMSActions.SEND_SMS, SMSActions.UPDATE_CONVERSATION_CONTACT]

function isGranted(reply: ReplyFrame): boolean {
  const { action, error_code, success = !CONFIRMED.includes(action) } = reply
  if (error_code || !success) return false
  const isWhole = hasForm(reply, replyForms[action])
  if (!isWhole) logger.cvproxy.warn('A reply lacks what its name says', { action })
  return isWhole
}

/** Hands a reply to the oldest request that it can be meant for, first among those that are still in time. */
export function takeReply(reply: ReplyFrame): void {
  const { action, actionid = reply.uid, session_id } = reply
  const isRefusal = !isGranted(reply)
  const candidates = [...outstanding()]
    .filter((one) => one.action === action && (!session_id || !one.sessionId || one.sessionId === session_id))
    .sort((a, b) => Number(a.isLate ?? false) - Number(b.isLate ?? false))
  const waiting =
    candidates.find((one) => one.actionid === actionid) ?? (actionid ? undefined : candidates[0])
  if (!waiting) return
  outstanding().delete(waiting)
  clearTimeout(waiting.timer)
  if (isRefusal && waiting.isLate) return
  void inTurn(action, () => (isRefusal ? waiting.refused?.(reply) : waiting.answered?.(reply as never)))
}
