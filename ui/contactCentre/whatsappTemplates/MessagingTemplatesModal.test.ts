// @vitest-environment happy-dom
// Whether a template that was filled in for a customer still goes to them.
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { useWhatsAppTemplatesStore } from '#ui/contactCentre/engine/whatsappTemplatesStore.ts'
import { OmniTemplateStatus } from '#ui/contactCentre/omni.wire.ts'
import MessagingTemplatesModal from '#ui/contactCentre/whatsappTemplates/MessagingTemplatesModal.vue'
import { useModalsStore } from '#ui/state/modals.ts'
import { mount } from '#ui/testing/mount.ts'

vi.mock('#ui/contactCentre/whatsappTemplates/templateRequests.ts', () => ({
  loadTemplates: () => Promise.resolve(true),
}))

test('a template doesn’t go to a customer whom a colleague has got while it was filled in', async () => {
  const languageInfo = [{ language: 'en', status: OmniTemplateStatus.APPROVED, text: 'We have moved.' }]
  useWhatsAppTemplatesStore().setEndpoints([
    { endpointId: '1', apiResponseStatus: 200, statusInfo: [{ templateName: 'moved', languageInfo }] },
  ])
  const reason = ref('')
  const onSend = vi.fn<() => void>()
  useModalsStore().updateMessagingTemplatesModalData({
    ticketId: 't',
    ticketEndpointId: '1',
    customerName: 'Helga Brandt',
    lapsed: () => reason.value,
    onSend,
  })
  mount(MessagingTemplatesModal)
  const press = async (name: string) => {
    await vi.waitUntil(() => document.querySelector('.template-card, .dialog-footer'))
    const buttons = [...document.querySelectorAll('button')]
    buttons.find(({ textContent }) => textContent.trim() === name)?.click()
    await nextTick()
  }
  await press('moved')
  reason.value = 'Ada has the conversation.'
  await nextTick()
  await press('Send')
  expect(document.querySelector('[role=alert]')?.textContent).toContain(reason.value)
  expect(onSend).not.toHaveBeenCalled()
  reason.value = ''
  await nextTick()
  await press('Send')
  expect(onSend).toHaveBeenCalledOnce()
})
