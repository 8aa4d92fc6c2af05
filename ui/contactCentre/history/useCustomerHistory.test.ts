// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { ContactService } from '#ui/contacts/engine/contactService.ts'
import { ticketOfContact } from '#ui/contactCentre/history/contactTicket.ts'
import { useCustomerHistory } from '#ui/contactCentre/history/useCustomerHistory.ts'
import { readContact } from '#ui/contacts/records/externalContact.ts'
import { loadHistory } from '#ui/contactCentre/engine/customers/conversationHistory.ts'

const activity = (id: number) => ({
  conversation_id: `c${id}`,
  channel: 'sms' as const,
  date: id,
  subject: `Subject ${id}`,
})
const page = (ids: number[], has_more = true) => ({ activities: ids.map(activity), has_more })

/** Makes a contact book in which each request waits for its answer. */
function book() {
  const asked: { query: object; answer: (ids: number[]) => Promise<void>; fail: () => Promise<void> }[] = []
  vi.spyOn(ContactService.getInstance(), 'getContactActivities').mockImplementation((_id, query = {}) => {
    const { promise, resolve, reject } = Promise.withResolvers<ReturnType<typeof page>>()
    const settled = () => new Promise<void>((done) => setTimeout(done))
    asked.push({
      query,
      answer: (ids) => (resolve(page(ids, !('newer_tickets' in query))), settled()),
      fail: () => (reject(new Error('No link')), settled()),
    })
    return promise
  })
  return asked
}

function open() {
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const search = ref('')
  const ticket = ticketOfContact(readContact({ id: '7' }), '', 'unknown')
  const history = scope.run(() => useCustomerHistory(ticket, search))!
  return { ticket, search, history, shown: () => history.entries.map(({ ticketId }) => ticketId).join(' ') }
}

test('of overlapping searches the last text counts, and without a text the list is as it was', async () => {
  const asked = book()
  const { ticket, search, history, shown } = open()
  void loadHistory(ticket)
  await asked[0]!.answer([9, 8])
  search.value = 'subject'
  await nextTick()
  search.value = 'Subject 3'
  await nextTick()
  await asked[2]!.answer([3])
  await asked[1]!.answer([9, 8, 3])
  expect([shown(), asked[2]!.query]).toEqual([
    'c3',
    expect.objectContaining({ search: 'Subject 3', limit: 2 }),
  ])

  void history.loadMore()
  search.value = ''
  await nextTick()
  await asked[3]!.answer([2])
  expect([shown(), history.running]).toEqual(['c9 c8', undefined])
})

test('newer and older pages join the list, each conversation once, and a failure leaves it', async () => {
  const asked = book()
  const { ticket, history, shown } = open()
  void loadHistory(ticket)
  await asked[0]!.fail()
  expect(history.status).toBe('failed')
  void history.refresh()
  await asked[1]!.answer([9, 8])
  void history.loadMore()
  await asked[2]!.answer([8, 7])
  void history.refresh()
  await asked[3]!.answer([10])
  void history.loadMore()
  await asked[4]!.fail()
  expect(history).toMatchObject({ status: 'loaded', running: undefined, hasMore: true })
  expect(shown()).toBe('c10 c9 c8 c7')
  expect(asked.slice(2).map(({ query }) => query)).toMatchObject([
    { date: 8 },
    { date: 9, newer_tickets: true },
    { date: 7 },
  ])
})
