// The WhatsApp templates of the company's numbers. WhatsApp looks at a new one for a while before it may be used.
import { OmniTemplateStatus, type WhatsAppTemplateEndpoint } from '#ui/contactCentre/omni.wire.ts'
import { endpoints, otherWhatsAppNumbers } from '#sandbox/company/contactCentre.ts'
import type { Records } from '#sandbox/records.ts'

interface Template {
  name: string
  language: string
  text: string
  status: OmniTemplateStatus
  /** When WhatsApp approves a new one, in milliseconds since the epoch. */
  approved?: number
}

const APPROVAL_MS = 20_000
const [SUPPORT, [SALES, UNREACHABLE]] = [endpoints.whatsapp, otherWhatsAppNumbers]

const { APPROVED, PENDING, REJECTED, SUBMITTED, UNKNOWN } = OmniTemplateStatus
const welcome = { name: 'welcome', status: APPROVED }

const usual: Template[] = [
  { ...welcome, language: 'en', text: 'Hello {{1}}, thank you for writing to Larkfield.' },
  { ...welcome, language: 'es', text: 'Hola {{1}}, gracias por escribir a Larkfield.' },
  { ...welcome, language: 'fr', text: 'Bonjour {{1}}, merci d’avoir écrit à Larkfield.' },
  {
    name: 'service_due',
    language: 'en_US',
    text: 'Dear {{1}}, your station {{2}} is due for its yearly service. Does {{3}} suit you?',
    status: APPROVED,
  },
  { name: 'order_sent', language: 'en', text: 'Order {{1}} has left our workshop.', status: PENDING },
  { name: 'spring_fair', language: 'en', text: 'Everything is half the price!', status: REJECTED },
  { name: 'gate_pass', language: 'en', text: 'Your gate pass is ready.', status: SUBMITTED },
  { name: 'old_notice', language: 'sv', text: 'Vi har flyttat.', status: UNKNOWN },
]

export class Templates {
  /** The templates of each WhatsApp number. */
  readonly #templates: Map<string, Template[]>
  /** Numbers that take no new templates. */
  readonly refusing = new Set<string>()

  constructor(pbx: Records) {
    this.#templates = pbx.keep(
      'WhatsApp templates',
      () => new Map([SUPPORT, SALES].map((number) => [number, [...usual]])),
    )
  }

  list(): WhatsAppTemplateEndpoint[] {
    return [
      ...Array.from(this.#templates, ([endpointId, templates]) => ({
        endpointId,
        apiResponseStatus: 200,
        statusInfo: describe(templates),
      })),
      { endpointId: UNREACHABLE, apiResponseStatus: 500 },
    ]
  }

  create(template: Omit<Template, 'status'>): WhatsAppTemplateEndpoint[] {
    return Array.from(this.#templates, ([endpointId, templates]) => {
      const isKnown = templates.some(
        ({ name, language }) => name === template.name && language === template.language,
      )
      if (isKnown || this.refusing.has(endpointId)) return { endpointId, apiResponseStatus: 400 }
      const added = { ...template, status: PENDING, approved: Date.now() + APPROVAL_MS }
      templates.push(added)
      return { endpointId, apiResponseStatus: 201, statusInfo: describe([added]) }
    })
  }

  /** Deletes a template in all its languages. */
  delete(name: string): { name: string; endpoints: string[]; failedEndpoints: string[] } {
    const isNamed = (template: Template) => template.name === name
    const having = [...this.#templates].filter(([, templates]) => templates.some(isNamed)).map(([id]) => id)
    const endpoints = having.filter((id) => !this.refusing.has(id))
    for (const id of endpoints)
      this.#templates.set(id, this.#templates.get(id)?.filter((template) => !isNamed(template)) ?? [])
    return { name, endpoints, failedEndpoints: having.filter((id) => this.refusing.has(id)) }
  }
}

const describe = (templates: Template[]): WhatsAppTemplateEndpoint['statusInfo'] =>
  [...Map.groupBy(templates, ({ name }) => name)].map(([templateName, ofName]) => ({
    templateName,
    languageInfo: ofName.map(({ text, language, status, approved = Infinity }) => ({
      text,
      language,
      status: Date.now() < approved ? status : APPROVED,
    })),
  }))
