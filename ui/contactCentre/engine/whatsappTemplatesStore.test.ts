// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { useWhatsAppTemplatesStore } from '#ui/contactCentre/engine/whatsappTemplatesStore.ts'
import { OmniTemplateStatus } from '#ui/contactCentre/omni.wire.ts'
import { pinia } from '#ui/state/pinia.ts'
import { reach } from '#ui/testing/endings.ts'

test('a template that is being written outlives the link, but not its user', () => {
  const templates = useWhatsAppTemplatesStore(pinia)
  const draft = { title: 'spare_part', language: 'en', message: 'Your part {{1}} is here' }
  templates.saveDraft(draft, { 1: 'LF-4471-C' })
  reach('link')
  expect(templates.draft).toEqual(draft)
  templates.saveDraft(draft, {})
  expect(templates.exampleValues).toEqual({})

  reach('user')
  expect([templates.draft.title, templates.exampleValues]).toEqual(['', {}])
})

test('a deleted template stays on the numbers that have kept it', () => {
  const templates = useWhatsAppTemplatesStore(pinia)
  const language = { text: 'Hello', language: 'en', status: OmniTemplateStatus.APPROVED }
  templates.setEndpoints(
    ['+1', '+2'].map((endpointId) => ({
      endpointId,
      apiResponseStatus: 200,
      statusInfo: [{ templateName: 'welcome', languageInfo: [language] }],
    })),
  )
  templates.removeTemplate({ name: 'welcome', endpoints: ['+1'] })
  expect(['+1', '+2'].map((number) => templates.getTemplates(number).length)).toEqual([0, 1])
})
