// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { fetchFromService } from '#ui/contactCentre/engine/client/service.ts'
import { useWhatsAppTemplatesStore } from '#ui/contactCentre/engine/whatsappTemplatesStore.ts'
import { submitTemplate } from '#ui/contactCentre/whatsappTemplates/templateRequests.ts'

vi.mock('#ui/contactCentre/engine/client/service.ts', { spy: true })

test.each<[string, number[] | null, boolean]>([
  ['taken by one number', [201, 400], true],
  ['refused by all', [400, 500], false],
  ['taken without a word', null, true],
])('a template that is %s', async (_, statuses, isTaken) => {
  const answer =
    statuses?.map((apiResponseStatus, at) => ({ endpointId: `+${at}`, apiResponseStatus })) ?? null
  vi.mocked(fetchFromService).mockResolvedValue(answer)
  const draft = { title: 'service_due ', language: 'en', message: 'Station {{1}} is due' }
  useWhatsAppTemplatesStore().saveDraft(draft, { 1: '12' })
  expect(await submitTemplate()).toBe(isTaken)
  expect(fetchFromService).toHaveBeenLastCalledWith('POST templates', {
    name: 'service_due',
    language: 'en',
    payload: { text: draft.message, example_args: ['12'] },
  })
})
