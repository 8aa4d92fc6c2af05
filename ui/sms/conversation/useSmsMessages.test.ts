// What an open conversation lists of a long history.
import '#ui/testing/store.ts'
import '#ui/sms/engine/register.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useSmsMessages } from '#ui/sms/conversation/useSmsMessages.ts'
import { SMSEventsInternal } from '#ui/sms/engine/emitter.ts'
import { ask } from '#ui/sms/engine/requests.ts'
import { SmsAPI } from '#ui/sms/engine/smsApi.ts'
import { readConversation, readMessage } from '#ui/sms/records/sms.ts'
import { SMSActions, SMSEvents } from '#ui/sms/sms.wire.ts'

const numbered = (at: number) =>
  readMessage({ uid: String(at), session_id: 'a', timestamp: BigInt(at), deleted: at === 240 })

test('stored messages are listed from the newest back, without gaps or deleted ones, before the server is asked', async () => {
  const stored = Array.from({ length: 250 }, (_, at) => numbered(at + 1))
  vi.spyOn(SmsAPI, 'getSessionMessages').mockResolvedValue(stored)
  const fetchMore = vi.spyOn(SmsAPI, 'fetchMoreMessages').mockReturnValue()
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const { messages, isLoaded, fetchOlder } = scope.run(() =>
    useSmsMessages(readConversation({ id: 'a' }), () => undefined),
  )!
  const ends = () => [messages.value[0]?.uid, messages.value.at(-1)?.uid]
  await vi.waitUntil(() => isLoaded.value)
  expect(ends()).toEqual(['150', '250'])

  SmsAPI.emitter.emit(SMSEvents.MESSAGES_DELETED, numbered(7))
  SmsAPI.emitter.emit(SMSEvents.MESSAGE_RECEIVED, numbered(251))
  expect(ends()).toEqual(['150', '251'])

  fetchOlder()
  fetchOlder()
  expect([ends(), messages.value.length, fetchMore.mock.calls]).toEqual([['1', '251'], 249, []])
  fetchOlder()
  expect(fetchMore).toHaveBeenCalledExactlyOnceWith('a', stored[0])
  // An answer for another conversation, which the user has left since, changes nothing here.
  SmsAPI.emitter.emit(SMSEventsInternal.FETCH_MORE_MESSAGES_IN_SESSION, [numbered(-1)], 'b')
  expect(ends()).toEqual(['1', '251'])
})

test('a conversation that seems empty until the list is up to date is fetched', () => {
  const fetched = vi.spyOn(SmsAPI, 'syncMessages').mockReturnValue()
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const open = (id: string) => scope.run(() => useSmsMessages(readConversation({ id }), () => undefined))
  open('new')
  ask(SMSActions.SYNC_CONVERSATIONS, { timestamp: 0n }, { answered: () => undefined })
  open('known to the server')
  expect(fetched.mock.calls).toEqual([['known to the server']])
})
