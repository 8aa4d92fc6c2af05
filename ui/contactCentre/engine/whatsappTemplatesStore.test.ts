// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { useWhatsAppTemplatesStore } from '#ui/contactCentre/engine/whatsappTemplatesStore.ts'
import { pinia } from '#ui/state/pinia.ts'
import { reach } from '#ui/testing/endings.ts'

test('a template that is being written outlives the link and a reload, but not its user', () => {
  const templates = useWhatsAppTemplatesStore(pinia)
  const draft = { title: 'spare_part', language: 'en', message: 'Your part {{1}} is here' }
  templates.saveDraft(draft, { 1: 'LF-4471-C' })
  reach('link')
  expect(templates.draft).toEqual(draft)

  reach('user')
  expect([templates.draft.title, templates.exampleValues, sessionStorage.length]).toEqual(['', {}, 0])
})
