import '#ui/testing/store.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { ContactService } from '#ui/contacts/engine/contactService.ts'
import { useBookSearch } from '#ui/contacts/linking/useBookSearch.ts'
import { readContact } from '#ui/contacts/records/externalContact.ts'

test('a book of several pages is listed to its end', async () => {
  const book = Array.from({ length: 45 }, (_, at) => readContact({ id: String(at) }))
  vi.spyOn(ContactService.getInstance(), 'getExternalContacts').mockImplementation(
    ({ offset = 0, limit = 0 } = {}) =>
      Promise.resolve({
        contacts: book.slice(offset, offset + limit),
        has_more: offset + limit < book.length,
      } as never),
  )
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const { results, hasMore, isLoadingMore, isSearching, loadMore } = scope.run(() =>
    useBookSearch(() => '', 0),
  )!
  for (let pages = 0; pages < 3; pages++) {
    loadMore()
    await vi.waitFor(() => expect(isSearching.value || isLoadingMore.value).toBe(false))
  }
  expect([results.value, hasMore.value]).toEqual([book, false])
})
