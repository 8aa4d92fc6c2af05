// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import type { FunctionalComponent } from 'vue'
import { fetchFromService } from '#ui/contactCentre/engine/client/service.ts'
import { useOmniStore } from '#ui/contactCentre/engine/omniStore.ts'
import PreferencesWhatsappTemplates from '#ui/contactCentre/whatsappTemplates/PreferencesWhatsappTemplates.vue'
import { mount } from '#ui/testing/mount.ts'

vi.mock('#ui/contactCentre/engine/client/service.ts', { spy: true })
vi.mock('#ui/tables/Table.vue', () => {
  const toolsOnly: FunctionalComponent = (_, { slots }) => slots['actions']?.()
  return { default: toolsOnly }
})

test('a page that was reloaded asks for the templates once the contact centre is there', async () => {
  vi.mocked(fetchFromService).mockResolvedValue([{ endpointId: '+1', apiResponseStatus: 200 }] as never)
  const { root } = mount(PreferencesWhatsappTemplates)
  expect(fetchFromService).not.toHaveBeenCalled()
  useOmniStore().isLoggedIn = true
  await expect.poll(() => root.textContent).toContain('+1')
})

test('a contact centre that refuses the sign-in leaves nobody waiting for templates', async () => {
  vi.mocked(fetchFromService).mockRejectedValue(new Error('Unauthorized'))
  useOmniStore().$patch({ isLoggedIn: false, isRefused: true })
  const { root } = mount(PreferencesWhatsappTemplates)
  await expect.poll(() => root.textContent).toContain('The templates could not be loaded')
})
