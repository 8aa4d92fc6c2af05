// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { fetchFromService } from '#ui/contactCentre/engine/client/service.ts'
import { useWhatsAppTemplatesStore } from '#ui/contactCentre/engine/whatsappTemplatesStore.ts'
import PreferencesWhatsappTemplateReview from '#ui/contactCentre/whatsappTemplates/PreferencesWhatsappTemplateReview.vue'
import { mount } from '#ui/testing/mount.ts'

vi.mock('#ui/contactCentre/engine/client/service.ts', { spy: true })

test('the answer to one template empties its own draft, and not the next one', async () => {
  const templates = useWhatsAppTemplatesStore()
  const message = 'Your station is due for its yearly service'
  async function save(meanwhile: () => void): Promise<string> {
    const answer = Promise.withResolvers<never>()
    vi.mocked(fetchFromService).mockReturnValueOnce(answer.promise)
    templates.saveDraft({ title: 'first', language: 'en', message }, {})
    const { root } = mount(PreferencesWhatsappTemplateReview)
    await nextTick()
    const buttons = [...root.querySelectorAll('button')]
    buttons.find(({ textContent }) => textContent.trim() === 'Save')?.click()
    meanwhile()
    answer.resolve([{ endpointId: '+1', apiResponseStatus: 201 }] as never)
    await new Promise((done) => setTimeout(done))
    return templates.draft.title
  }
  expect(await save(() => undefined)).toBe('')
  expect(await save(() => templates.saveDraft({ title: 'next', language: '', message: '' }, {}))).toBe('next')
})
