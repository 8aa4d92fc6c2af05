// @vitest-environment happy-dom
// What a merge keeps as contacts come and go, and which contacts it takes.
import '#ui/testing/store.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import MergeContacts from '#ui/contacts/merge/MergeContacts.vue'
import { inStepWith, mergedContact, NOTHING_CHOSEN } from '#ui/contacts/merge/selection.ts'
import { readContact } from '#ui/contacts/records/externalContact.ts'
import { openBookPage } from '#ui/contacts/subpage/testing/bookPage.ts'
import { drafts } from '#ui/foundation/drafts.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { commit } from '#ui/state/store.ts'
import { press } from '#ui/testing/mount.ts'

/**
 * Tests the merge at two levels. The first two tests call inStepWith and mergedContact directly,
 * with contacts made here. The others open the merge page on an address with contactId and
 * mergeFrom, act as a user would, and then look at the address, at the text shown or at the last
 * request that the test server was asked. The text "the list" stands for having left the merge, so
 * a test waits for it before it reads that last request.
 */
const phone = { number: '12', label: 'work' } as const
const same = { scope: 'department', phones: [phone] }
const ida = readContact({ ...same, id: 'a', first_name: 'Ida', department_ids: [1] })
const twin = readContact({ ...same, id: 'b', first_name: 'I.', company: 'Zorn', department_ids: [1, 2] })
const atFirst = inStepWith([ida, twin], NOTHING_CHOSEN)

// Ida has no company, so atFirst holds null for that field, no other contact matches null, and
// mergedContact falls back to Ida's own empty text.
test("the first contact's values are kept unless others are chosen; a number that two have goes once", () => {
  expect(mergedContact(ida, [twin], atFirst)).toMatchObject({
    first_name: 'Ida',
    company: '',
    department_ids: ['1'],
  })
  // The same number is chosen of both contacts here. It has one key under entryKey, so distinct
  // lets a single entry through.
  const chosen = { ...atFirst, company: 'b', phones: [...atFirst.phones, { contactId: 'b', value: phone }] }
  expect(mergedContact(ida, [twin], chosen)).toMatchObject({ company: 'Zorn', phones: [phone] })
})

// With both contacts shown, the departments on offer are 1, 1 and 2, and the chosen 2 stays. With
// Ida alone neither "b" nor department 2 is on offer, so each field goes back to what Ida gives,
// and the company to null.
test('what was chosen of a contact goes with it, its departments too', () => {
  const phones = [{ contactId: 'b', value: phone }]
  const chosen = { ...atFirst, first_name: 'b', company: 'b', phones, department_ids: ['2'] }
  expect(inStepWith([ida, twin], chosen)).toEqual(chosen)
  expect(inStepWith([ida], chosen)).toEqual(atFirst)
})

test('of the address it sends neither repeats, nor a contact that is read-only or of another scope', async () => {
  // The set of ids drops the second 5, and the empty id and 4 itself are filtered out before
  // anything is asked for. 13 and 14 are loaded and then fail canMergeInto, which leaves 5.
  const page = await openBookPage(MergeContacts, { query: { contactId: '4', mergeFrom: '5,,5,4,13,14' } })
  await page.ready()
  await expect.poll(() => page.router.currentRoute.value.query).toEqual({ contactId: '4', mergeFrom: '5' })
  await page.click('.foot .primary')
  // The key is pressed while the question is still open. The merge must go out with contact 5
  // alone all the same.
  press(document.body, 'ArrowDown')
  // This answers the open question with yes: the argument false doesn't decline, since the merge
  // is sent after it.
  useConfirmDialog().handleConfirm(false)
  await page.find('div', 'the list')
  expect(page.server.asked.at(-1)).toMatchObject({ path: '/merge/4', body: { merged_from: ['5'] } })
})

test('what a colleague adds to the contacts meanwhile is in the merged one, and one that is deleted leaves the merge', async () => {
  const page = await openBookPage(MergeContacts, { query: { contactId: '4', mergeFrom: '5,6' } })
  // It runs twice. The first run ends with the deleted contact 6 gone from the address, the second
  // is the one that leads to the list.
  const merge = async () => {
    await page.click('.foot .primary')
    useConfirmDialog().handleConfirm(false)
  }
  await page.find('.merge-matrix .remove')
  // Both contacts are read before the edits, so each edit sends a whole contact with one change,
  // and the expected numbers can be built from what contact 4 had.
  const [into, from] = [await page.service.getContact('4'), await page.service.getContact('5')]
  const phone = { number: '+46701740699', label: 'home' } as const
  await page.service.editContact('4', { ...into, company: 'Kite' })
  await page.service.editContact('5', { ...from, phones: [...from.phones, phone] })
  await page.service.deleteContact('6')
  await merge()
  await expect.poll(() => page.router.currentRoute.value.query.mergeFrom).toBe('5')
  await vi.waitUntil(page.canSubmit)
  await merge()
  await page.find('div', 'the list')
  // Company and number follow the rules of carriedOver: what was in none of the contacts shown is
  // taken over once a colleague adds it. Numbers that contact 5 had from the start stay out,
  // because only the first contact's are chosen by default.
  expect(page.server.asked.at(-1)?.body).toMatchObject({
    contact: { company: 'Kite', phones: [...into.phones, phone] },
    merged_from: ['5'],
  })
})

test('a merge that the user comes back to has what colleagues have made of the contacts since', async () => {
  const query = { contactId: '4', mergeFrom: '5' }
  const page = await openBookPage(MergeContacts, { query })
  await page.ready()
  await page.find('.merge-matrix .remove')
  await page.router.push('/contacts')
  const into = await page.service.getContact('4')
  const phones = [{ number: '+46701740699', label: 'home' } as const]
  // The edit happens while the merge page is left, and it replaces the numbers instead of adding
  // one. The merge must therefore send exactly this number and none of the earlier ones.
  await page.service.editContact('4', { ...into, phones })
  await page.router.push({ path: '/', query })
  await page.find('.merge-matrix .remove')
  await vi.waitUntil(page.canSubmit)
  await page.click('.foot .primary')
  useConfirmDialog().handleConfirm(false)
  await page.find('div', 'the list')
  expect(page.server.asked.at(-1)?.body).toMatchObject({ contact: { phones } })
})

test('a reload keeps the merge although the services take ten seconds to start', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const query = { contactId: '4', mergeFrom: '5' }
  const page = await openBookPage(MergeContacts, { query, isReady: false })
  await vi.advanceTimersByTimeAsync(10_000)
  commit('SET_FIELDS', { apiServicesReady: true })
  await page.find('.merge-matrix .remove')
  // Had the page given up on loading, setOthers would have run with an empty list and taken
  // mergeFrom out of the address.
  expect(page.router.currentRoute.value.query).toEqual(query)
})

// Without an id, load asks for nothing and gives false. The other three end without a contact that
// has the merge permission, 13 being the read-only one.
test.each(['', '13', '999', '..'])('there is no merging into the contact "%s"', async (contactId) => {
  const { root } = await openBookPage(MergeContacts, { query: { contactId } })
  await expect.poll(() => root.textContent).toBe('the list')
})

test("the list loads on while it doesn't fill its box, and a newer search wins over a slow one", async () => {
  const page = await openBookPage(MergeContacts, { query: { contactId: '4' } })
  const names = () => [...page.root.querySelectorAll('.candidate .name')].map((name) => name.textContent)
  await page.ready()
  press(document.body, 'ArrowDown')
  // A limit of 100 fetches in one request what the list gathers in pages of 20, to compare the
  // two.
  const { contacts } = await page.service.getExternalContacts({ scope: 'global', limit: 100 })
  // The search offers all contacts but the one that stays and the read-only one.
  await expect.poll(() => names().length).toBe(contacts.length - 2)

  const slow = Promise.withResolvers()
  // Only requests with "helga" in their path wait for the promise; for others this gives false and
  // they are answered at once.
  page.server.hold = (path) => path.includes('helga') && slow.promise
  await page.type('[role="searchbox"]', 'helga')
  // The slow request has to be under way before the next text is typed, or there would be nothing
  // for the newer search to overtake.
  await vi.waitUntil(() => page.server.asked.at(-1)?.path.includes('helga'))
  await page.type('[role="searchbox"]', 'oliver')
  await expect.poll(names).toEqual(['Oliver Whitcombe'])
  slow.resolve(undefined)
  // One more round trip gives the late answer time to arrive, so that the next line would notice
  // if it replaced the list.
  await page.service.getContact('1')
  expect(names()).toEqual(['Oliver Whitcombe'])
  const address = contacts.find(({ first_name }) => first_name === 'Oliver')?.emails[0]?.email
  expect(page.root.querySelector('.candidate')?.textContent).toContain(address)
})

test('after a lost link, the list with which Enter picks somebody waits until the user searches on', async () => {
  // The draft under the contact's id puts a search text in place before the page opens, as if the
  // user had typed it earlier.
  drafts.forms.set('merge search 4', 'er')
  const page = await openBookPage(MergeContacts, { query: { contactId: '4' } })
  await page.ready()
  page.root.querySelector<HTMLInputElement>('[role="searchbox"]')?.focus()
  // The round trip leaves time for a list to appear by mistake. Only typing may bring it, so that
  // an Enter meant for something else picks nobody.
  await page.service.getContact('1')
  expect(page.root.querySelector('.candidate')).toBeNull()
  await page.type('[role="searchbox"]', 'oliver')
  await expect.poll(() => page.root.querySelector('.candidate')?.textContent).toContain('Oliver')
})
