// The texts that WhatsApp lets a company write first, and the one that the user is writing.
import { defineStore } from 'pinia'
import { OmniTemplateStatus, type WhatsAppTemplateEndpoint } from '#ui/contactCentre/omni.wire.ts'
import { keepForm } from '#ui/foundation/drafts.ts'
import { pinia } from '#ui/state/pinia.ts'

export interface WhatsAppTemplate {
  title: string
  text: string
  language: string
  status: OmniTemplateStatus
}

export interface TemplateDraft {
  title: string
  language: string
  message: string
}

/** WhatsApp has more states than we know, and writes them in capitals. */
const readStatus = (text: string): OmniTemplateStatus =>
  Object.values(OmniTemplateStatus).find((status) => status === text.toLowerCase()) ??
  OmniTemplateStatus.UNKNOWN

export const useWhatsAppTemplatesStore = defineStore('whatsappTemplates', {
  ends: { rest: 'link', draft: 'user', exampleValues: 'user' },
  state: () => ({
    endpoints: [] as WhatsAppTemplateEndpoint[],
    selectedEndpointId: null as string | null,
    /** The titles of the templates that are being deleted. */
    deletingTemplateNames: new Set<string>(),
    draft: { title: '', language: '', message: '' },
    /** The example values by the number of their placeholder. */
    exampleValues: {} as Record<number, string>,
  }),
  getters: {
    selectedEndpoint: ({ endpoints, selectedEndpointId }): WhatsAppTemplateEndpoint | undefined =>
      endpoints.find(({ endpointId }) => endpointId === selectedEndpointId),
    /** The templates of a number: one for each language of a title. */
    getTemplates:
      ({ endpoints }) =>
      (id: string | null): WhatsAppTemplate[] =>
        (endpoints.find(({ endpointId }) => endpointId === id)?.statusInfo ?? []).flatMap(
          ({ templateName, languageInfo }) =>
            languageInfo.map(({ status, ...rest }) => ({
              title: templateName,
              ...rest,
              status: readStatus(status),
            })),
        ),
  },
  actions: {
    /** The chosen number stays, if it is still there. */
    setEndpoints(endpoints: WhatsAppTemplateEndpoint[]) {
      this.endpoints = endpoints
      if (!this.selectedEndpoint) this.selectedEndpointId = endpoints[0]?.endpointId ?? null
    },
    removeTemplate({ name, endpoints }: { name: string; endpoints: readonly string[] }) {
      for (const endpoint of this.endpoints)
        if (endpoints.includes(endpoint.endpointId))
          endpoint.statusInfo = (endpoint.statusInfo ?? []).filter(
            ({ templateName }) => templateName !== name,
          )
    },
    saveDraft(draft: TemplateDraft, exampleValues: Record<number, string>) {
      // A patch would leave the examples of placeholders that are gone.
      Object.assign(this, { draft, exampleValues })
    },
  },
})

keepForm(
  'WhatsApp template',
  () => {
    const { draft, exampleValues } = useWhatsAppTemplatesStore(pinia)
    return { draft, exampleValues }
  },
  ({ draft, exampleValues }) => useWhatsAppTemplatesStore(pinia).saveDraft(draft, exampleValues),
)
