// @vitest-environment happy-dom
// The sidebar's pages of external contacts, when the answers take their time.
import '#ui/testing/store.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createApp, effectScope, ref } from 'vue'
import type { ExternalContactsResponse } from '#ui/contacts/contacts.wire.ts'
import { useExternalPages } from '#ui/contacts/directory/useExternalPages.ts'
import { ContactService } from '#ui/contacts/engine/contactService.ts'
import { readContacts } from '#ui/contacts/records/externalContact.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { contactServiceKey } from '#ui/session/rest/services.ts'
import { commit } from '#ui/state/store.ts'

test('only the last search fills the list, and a failure is told', async () => {
  vi.useFakeTimers()
  const told = vi.spyOn(toast, 'error')
  const service = new ContactService()
  const answers: PromiseWithResolvers<ExternalContactsResponse>[] = []
  const asked = vi.spyOn(service, 'getExternalContacts').mockImplementation(() => {
    const answer = Promise.withResolvers<ExternalContactsResponse>()
    answers.push(answer)
    return answer.promise
  })
  const answer = async (at: number, id: string) => {
    answers[at]?.resolve(readContacts({ contacts: [{ id }], has_more: true }))
    await vi.advanceTimersByTimeAsync(0)
  }
  const filter = ref('')
  const type = async (text: string) => {
    filter.value = text
    await vi.advanceTimersByTimeAsync(301)
  }
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  commit('SET_FIELDS', { apiServicesReady: true })
  const app = createApp({}).provide(contactServiceKey, service)
  const pages = app.runWithContext(() => scope.run(() => useExternalPages(() => filter.value)))
  const ids = () => pages?.contacts.value.map(({ id }) => id)

  await answer(0, 'all')
  await type('h')
  pages?.handleLoadMore()
  await type(' he ')
  expect(asked.mock.calls.map(([query]) => [query?.offset, query?.filters?.search])).toEqual([
    [0, ''],
    [1, ''],
    [0, 'he'],
  ])
  await answer(1, 'more of all')
  expect([ids(), pages?.loading.value]).toEqual([['all'], 'first page'])
  await answer(2, 'helga')
  expect(ids()).toEqual(['helga'])

  pages?.handleLoadMore()
  answers[3]?.reject(new Error('500'))
  await vi.advanceTimersByTimeAsync(0)
  expect([ids(), pages?.hasMore.value, told.mock.calls.length]).toEqual([['helga'], true, 1])
})
