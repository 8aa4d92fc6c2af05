// @vitest-environment happy-dom
// The rules of the contacts page that its journeys don't meet.
import '#ui/testing/store.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { during } from '#ui/contacts/engine/busyFlags.ts'
import { ContactService } from '#ui/contacts/engine/contactService.ts'
import ContactsDropdownComponent from '#ui/contacts/page/ContactsDropdownComponent.vue'
import { comparers, hasNumber } from '#ui/contacts/page/colleagueRules.ts'
import { EXTERNAL_TABLE } from '#ui/contacts/page/ids.ts'
import type { RowPanel } from '#ui/contacts/page/rowMenus.ts'
import { useBookPage } from '#ui/contacts/page/useBookPage.ts'
import { readContact } from '#ui/contacts/records/externalContact.ts'
import { PresenceStatus } from '#ui/session/presence.wire.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { pinia } from '#ui/state/pinia.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { commit } from '#ui/state/store.ts'
import { useFiltersStore } from '#ui/state/tables.ts'
import { mount } from '#ui/testing/mount.ts'

/**
 * Runs useBookPage in an effect scope of its own, with the service's list request spied on, so
 * that each test decides what the server answers and when. The page index is put in the store
 * before the page starts, because a test may begin on a later page. When a test ends, its scope is
 * stopped and the spy removed. The tests of sorting, of numbers and of the panel do without it.
 */
function openBook(pageIndex = 0) {
  const list = vi.spyOn(ContactService.getInstance(), 'getExternalContacts')
  const scope = effectScope()
  onTestFinished(() => {
    scope.stop()
    list.mockRestore()
  })
  commit('SET_FIELDS', { apiServicesReady: true })
  useFiltersStore(pinia).setTablePagination(EXTERNAL_TABLE, { pageIndex, pageSize: 10 })
  return { page: scope.run(useBookPage), list }
}

test('a number is found however it is written, but not by signs alone', () => {
  // Without blanks, brackets and signs the number reads 45203051. "(30) 5" becomes 305, which is
  // in it, while "+" and " - " become empty and are refused.
  const finds = (text: string) => hasNumber(['+45 (20) 30-51'], text)
  expect(['452030', '+45 20', '(30) 5', '+', ' - ', '99'].filter(finds)).toEqual([
    '452030',
    '+45 20',
    '(30) 5',
  ])
})

test('by presence those who can be reached come first, and those without one before the offline', () => {
  const { IDLE, ONCALL, BUSY, DND, AFK, OFFLINE } = PresenceStatus
  // The empty status has no rank of its own and takes that of CUSTOM, 5, which lies between AFK
  // with 4 and OFFLINE with 6.
  const rows = [IDLE, ONCALL, BUSY, DND, AFK, '', OFFLINE].map(String).map((status) => ({
    id: status,
    original: new Contact({ extension: status }),
    getValue: () => status,
  }))
  const { byPresence } = comparers()
  // The rows go in backwards, so a comparer that found them all equal would fail.
  expect(rows.toReversed().sort((a, b) => byPresence(a, b, 'extension'))).toEqual(rows)
})

test('an answer that a newer request has overtaken is not shown', async () => {
  const pageOf = (id: string) => ({ contacts: [readContact({ id })], has_more: false })
  const late = Promise.withResolvers<ReturnType<typeof pageOf>>()
  const { page, list } = openBook()
  list.mockReturnValueOnce(late.promise).mockResolvedValueOnce(pageOf('new'))
  const first = page?.fetchData()
  // The answers are handed out in the order of the calls. The first request has to be made before
  // the second fetch starts, or that one would get the late answer.
  await vi.waitFor(() => expect(list).toHaveBeenCalled())
  await page?.fetchData()
  // The old answer arrives only after the new one is in place, which is the moment when it could
  // overwrite it.
  late.resolve(pageOf('old'))
  await first
  expect(page?.currentPageContacts.value).toMatchObject([{ id: 'new' }])
})

test('a contact that was still being saved when the book opened shows once it is', async () => {
  const saving = Promise.withResolvers()
  // The saving is registered before the book opens, so the page has to notice one that was already
  // running.
  const saved = during('creating', saving.promise)
  const { page, list } = openBook()
  list
    .mockResolvedValueOnce({ contacts: [], has_more: false })
    .mockResolvedValueOnce({ contacts: [readContact({ id: 'new' })], has_more: false })
  await page?.fetchData()
  saving.resolve(undefined)
  await saved
  // The test doesn't fetch again itself. The second answer can only show if the page asks anew
  // once the saving is done.
  await expect.poll(() => page?.currentPageContacts.value).toMatchObject([{ id: 'new' }])
})

test('a book that could not be read is not taken for an empty one', async () => {
  commit('socket/SET_SOCKET_STATE', 'authorized')
  const { page, list } = openBook()
  list.mockRejectedValueOnce(new Error('down')).mockResolvedValueOnce({ contacts: [], has_more: false })
  await page?.fetchData()
  // Both answers leave the page without contacts, so hasFailed alone tells them apart, and the
  // next success has to reset it.
  expect(page?.hasFailed.value).toBe(true)
  await page?.fetchData()
  expect(page?.hasFailed.value).toBe(false)
})

test.each([
  ['that a deletion has emptied gives way to the one before', 2, [20, 10]],
  ['far beyond the end gives way to the first, not to each before it', 500, [5000, 4990, 0]],
])('a page of the book %s', async (_, pageIndex, offsets) => {
  const book = Array.from({ length: 20 }, (_item, id) => readContact({ id: String(id) }))
  const { page, list } = openBook(pageIndex)
  // Offsets from 20 on give an empty page. Index 2 asks at 20 and then at 10; index 500 asks at
  // 5000, steps back once to 4990, and then goes to 0.
  list.mockImplementation(({ offset = 0 } = {}) =>
    Promise.resolve({ contacts: book.slice(offset, offset + 10), has_more: offset < 10 }),
  )
  // Two fetches at the same time must share their requests: the expected offsets hold each one
  // once.
  await Promise.all([page?.fetchData(), page?.fetchData()])
  expect(list.mock.calls.map(([query]) => query?.offset)).toEqual(offsets)
  expect(page?.currentPageContacts.value).toHaveLength(10)
  expect(page?.totalContactsCount.value).toBe(20)
})

test('the panel calls a contact’s only number at once, and asks where there are several', async () => {
  const panel = ref<RowPanel>()
  mount(ContactsDropdownComponent, { ref: panel })
  const call = vi.fn<(number: string) => void>()
  onTestFinished(emitter.on('make-call', call))
  const choose = async (at: number) => {
    document.querySelectorAll<HTMLElement>('[role="menuitem"]')[at]?.click()
    await nextTick()
  }
  // With one number the first choice calls 11, and the second must add no call. With two, the
  // first choice opens the numbers and the second takes 22.
  for (const numbers of [['11'], ['21', '22']]) {
    await panel.value?.open(
      new MouseEvent('click'),
      readContact({ id: '1', phones: numbers.map((number) => ({ number })) }),
    )
    await choose(0)
    await choose(1)
  }
  expect(call.mock.calls).toEqual([['11'], ['22']])
  expect(document.querySelector('[role="menu"]')).toBeNull()
})
