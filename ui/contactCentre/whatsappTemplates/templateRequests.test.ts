// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { fetchFromService } from '#ui/contactCentre/engine/client/service.ts'
import { useWhatsAppTemplatesStore } from '#ui/contactCentre/engine/whatsappTemplatesStore.ts'
import { OmniTemplateStatus } from '#ui/contactCentre/omni.wire.ts'
import { submitTemplate } from '#ui/contactCentre/whatsappTemplates/templateRequests.ts'
import { toast } from '#ui/kit/feedback/toast.ts'

vi.mock('#ui/contactCentre/engine/client/service.ts', { spy: true })

test.each<[string, number[], boolean]>([
  ['taken by one number', [201, 400], true],
  ['refused by all', [400, 500], false],
  ['taken without a word', [], true],
])('a template that is %s', async (_, statuses, isTaken) => {
  const answer = statuses.map((apiResponseStatus, at) => ({ endpointId: `+${at}`, apiResponseStatus }))
  vi.mocked(fetchFromService).mockResolvedValue(answer)
  const draft = { title: 'service_due ', language: 'en', message: 'Station {{1}} is due' }
  useWhatsAppTemplatesStore().saveDraft(draft, { 1: '12' })
  expect(await submitTemplate()).toBe(isTaken)
  expect(fetchFromService).toHaveBeenCalledWith('create_wa_template', {
    name: 'service_due',
    language: 'en',
    payload: { text: draft.message, example_args: ['12'] },
  })
})

test('a colleague has saved one of the same title meanwhile, and one number can’t be reached', async () => {
  const told = vi.spyOn(toast, 'error')
  const text = 'Your station is due'
  const status = OmniTemplateStatus.PENDING
  vi.mocked(fetchFromService).mockImplementation((action) =>
    Promise.resolve(
      ['+1', '+2'].map((endpointId) => ({
        endpointId,
        apiResponseStatus: action === 'create_wa_template' ? 400 : 200,
        statusInfo:
          action === 'get_wa_templates' && endpointId === '+1'
            ? [{ templateName: 'service_due', languageInfo: [{ text, language: 'en', status }] }]
            : [],
      })) as never,
    ),
  )
  useWhatsAppTemplatesStore().saveDraft({ title: 'service_due', language: 'en', message: text }, {})
  expect(await submitTemplate()).toBe(false)
  expect(told.mock.calls.map(([words]) => words)).toEqual([
    'There is already a template with this title and language for +1. Choose another title.',
    'The template could not be created for +2.',
  ])
})
