// @vitest-environment happy-dom
// The links of SMS conversations: what is read, and which answer of the SMS server counts.
import { answerOnce, local, manager } from '#ui/crm/engine/testing/localCrms.ts'
import '#ui/sms/engine/register.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { SHARED_NUMBER } from '#sandbox/services/crm/demoCrms.ts'
import { SmsIntegrationManager } from '#ui/crm/engine/smsIntegrationManager.ts'
import { SMSEventsInternal } from '#ui/sms/engine/emitter.ts'
import { SmsAPI } from '#ui/sms/engine/smsApi.ts'
import type { SMSConversation } from '#ui/sms/records/sms.ts'
import type { SmsContactInfoEntry } from '#ui/sms/sms.wire.ts'
import { commit } from '#ui/state/store.ts'

const links = new SmsIntegrationManager('tidewater', 'one')
const entry = {
  source: 'crm',
  provider_id: 'tidewater',
  object_type: 'lead',
  name: '',
  company: 'Orchards',
} as const

function setContactInfo(...contact_info: SmsContactInfoEntry[]) {
  commit('sms/SET_FIELDS', {
    sessions: [{ id: 'one', remote_number: SHARED_NUMBER, contact_info } as SMSConversation],
  })
}

beforeEach(() => setContactInfo())

test('without a link the number is searched once, until the user signs out of the CRM', async () => {
  answerOnce('GET', 500)
  expect(await links.read()).toEqual({ objects: [], failed: true })
  expect((await links.read()).objects.map(({ unlinked }) => unlinked)).toEqual([true, true, true])
  setContactInfo({ ...entry, object_id: '-1' }, { ...entry, provider_id: 'quillbook', object_id: '7' })
  expect((await links.read()).objects).toHaveLength(3)
  expect(local.asked).toHaveLength(2)

  await manager.logOutFromIntegration('tidewater')
  expect((await links.read()).objects).toEqual([])
  setContactInfo({ ...entry, object_id: '7' })
  expect((await links.read()).objects).toMatchObject([{ id: '7', title: 'Orchards', unlinked: false }])
})

test('a renamed record names the conversation anew, also where it lacks the conversation’s number', async () => {
  const update = vi.spyOn(SmsAPI, 'updateConversationContact').mockReturnValue()
  const marcus = { id: '101', type: 'contact', title: 'Marcus Bell' }
  await manager.fetchObjectData('tidewater', marcus.type, marcus.id)
  await manager.editObject('tidewater', marcus.type, { first_name: 'Mark', last_name: 'Bell' }, marcus.id)
  void links.linkResolved(marcus)
  expect((await vi.waitUntil(() => update.mock.lastCall?.[0])).name).toBe('Mark Bell')
})

test("a link carries the title of its own type's record, and ends with its own answer or with the time", async () => {
  const update = vi.spyOn(SmsAPI, 'updateConversationContact').mockReturnValue()
  const linking = links.linkResolved({ id: '7', type: 'lead', title: '' })
  const { actionId, name } = await vi.waitUntil(() => update.mock.lastCall?.[0])
  expect(name).toBe('Daniel Okafor')
  const { CONVERSATION_CONTACT_UPDATED: UPDATED, CONVERSATION_CONTACT_UPDATE_FAILED: FAILED } =
    SMSEventsInternal
  SmsAPI.emitter.emit(UPDATED, { sessionId: 'one', contactInfo: [], source: 'crm', providerId: 'tidewater' })
  SmsAPI.emitter.emit(FAILED, { sessionId: 'other', actionId, errorCode: 1 })
  SmsAPI.emitter.emit(FAILED, { sessionId: 'one', actionId, errorCode: 1005 })
  await expect(linking).rejects.toThrow('errorCode=1005')

  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const answered = links.unlink({ id: '7', type: 'lead' })
  const about = { sessionId: 'one', source: 'crm', providerId: 'tidewater' } as const
  SmsAPI.emitter.emit(UPDATED, { ...about, contactInfo: [], actionId: update.mock.lastCall?.[0].actionId })
  await expect(answered).resolves.toBe(true)

  const linked = { ...entry, object_id: '7', name: 'Daniel Okafor' }
  setContactInfo(linked)
  const unanswered = links.unlink({ id: '7', type: 'lead' })
  vi.advanceTimersByTime(10_000)
  await expect(unanswered).rejects.toThrow('timed out')

  // The answers are lost, and a synchronisation shows that the server has made the changes.
  for (const [change, shown] of [
    [() => links.unlink({ id: '7', type: 'lead' }), []],
    [() => links.link({ id: '7', type: 'lead', title: 'Daniel Okafor' }), [linked]],
  ] as const) {
    const changed = change()
    setContactInfo(...shown)
    vi.advanceTimersByTime(10_000)
    await expect(changed).resolves.toBe(true)
  }
})
