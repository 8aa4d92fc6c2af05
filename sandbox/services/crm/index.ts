// The REST API through which the PBX lets its users reach the company's CRMs.
import { setTimeout as sleep } from 'node:timers/promises'
import { z } from 'zod'
import { DEFAULT_TENANT } from '#ui/contacts/contacts.wire.ts'
import {
  CrmAuthErrorCode,
  CrmResource,
  crmServicePath,
  URL_AUTH_METHODS,
  type AuthStatusResponse,
  type GetLinkResponse,
  type Integration,
  type SetLinkRequestData,
} from '#ui/crm/crm.wire.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import type { Person } from '#sandbox/company/company.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { refuse, Refusal } from '#sandbox/server/refusal.ts'
import type { RestHandler, Service } from '#sandbox/services/service.ts'
import { demoCrms, type Crm } from './demoCrms.ts'
import { crmPages, RECORD_PATH, SIGN_IN_PATH, type SignIns } from './pages.ts'
import { findRecord, hitOf, search, write } from './records.ts'

const ROOT = crmServicePath(DEFAULT_TENANT)
/** What may be asked of a CRM without being signed in to it. */
const OPEN_RESOURCES = new Set<string>([CrmResource.STATUS, CrmResource.LOGIN, CrmResource.LOGOUT])

const credentials = z.strictObject({ username: z.string(), password: z.string() })
const values = z.record(z.string(), z.unknown())
const conversation = z.object({ conversation_id: z.string(), channel: z.enum(OmniChannel) })
const linkQuery = conversation.extend({ customer_id: z.string() })
const linkRequest = z.strictObject({
  ...linkQuery.shape,
  object: z.strictObject({ id: z.string(), type: z.string() }),
}) satisfies z.ZodType<SetLinkRequestData>

export const crmsOf = (pbx: Pbx): Crm[] =>
  pbx.keep('crms', () => demoCrms(pbx.company.people.map(({ extension }) => extension)))
/** How long the CRMs take for an answer. */
export const crmPaceOf = (pbx: Pbx) => pbx.keep('crm pace', () => ({ delayMs: 0 }))

interface Asked {
  crm: Crm
  person: Person
  request: Request
  url: URL
  query: Record<string, string | undefined>
  /** The type of the records that are asked for, which follows "objects" in the path. */
  type: string
}

function readLink({ crm, query }: Asked, key: string): GetLinkResponse {
  const { customer_id, conversation_id } = linkQuery.parse(query)
  const linked = crm.links.get(key)
  const objects = linked
    ? [hitOf(crm, findRecord(crm, linked))]
    : search(crm, customer_id, customer_id.includes('@') ? 'emails' : 'phones').map((hit) => ({
        ...hit,
        unlinked: true,
      }))
  return { conversation_id, customer_id, provider_id: crm.id, objects }
}

export function crm(pbx: Pbx): Service {
  const signIns: SignIns = new Map()

  const linkKey = (fields: unknown) => pbx.exchange.linkKeyOf(conversation.parse(fields))

  /** Signs somebody in to a CRM. Where it asks for a password, that is the person's own. */
  async function login({ crm, person, request, url }: Asked) {
    if (URL_AUTH_METHODS.includes(crm.auth_method)) {
      z.strictObject({}).parse(await request.json())
      const state = crypto.randomUUID()
      signIns.set(state, { crm, extension: person.extension })
      return { url: `${url.origin}${SIGN_IN_PATH}?state=${state}` }
    }
    if (credentials.parse(await request.json()).password !== person.password)
      throw new Refusal(401, CrmAuthErrorCode.UNAUTHORIZED_USER)
    crm.users.add(person.extension)
    return { authorized: true } satisfies AuthStatusResponse
  }

  /** The handlers, by method and resource. What a handler gives is the answer's body. */
  const handlers: Record<string, (asked: Asked) => unknown> = {
    [`GET ${CrmResource.STATUS}`]: ({ crm, person }): AuthStatusResponse => ({
      authorized: crm.users.has(person.extension),
    }),
    [`POST ${CrmResource.LOGIN}`]: login,
    [`POST ${CrmResource.LOGOUT}`]: ({ crm, person }) => void crm.users.delete(person.extension),
    [`GET ${CrmResource.DESCRIBE}`]: ({ crm }) => crm.models,
    [`GET ${CrmResource.LINK}`]: (asked) => readLink(asked, linkKey(asked.query)),
    [`POST ${CrmResource.LINK}`]: async ({ crm, request }) => {
      const link = linkRequest.parse(await request.json())
      findRecord(crm, link.object)
      crm.links.set(linkKey(link), link.object)
    },
    [`DELETE ${CrmResource.LINK}`]: ({ crm, query }) => void crm.links.delete(linkKey(query)),
    [`GET ${CrmResource.SEARCH}`]: ({ crm, query, url }) =>
      search(crm, query.q ?? '', query.search_by, url.searchParams.getAll('object')),
    [`GET ${CrmResource.ASSOCIATIONS}`]: ({ crm, query }) =>
      search(crm, query.q ?? '', 'names', ['account']).map(({ id, title }) => ({ id, title })),
    [`GET ${CrmResource.OBJECTS}`]: ({ crm, type, query: { id = '' }, url }) => {
      const record = findRecord(crm, { id, type })
      const title = encodeURIComponent(hitOf(crm, record).title)
      return { ...record.data, record_url: `${url.origin}${RECORD_PATH}?title=${title}` }
    },
    [`POST ${CrmResource.OBJECTS}`]: async ({ crm, type, request }) => {
      const data = values.parse(await request.json())
      const record = { id: String(1000 + crm.records.length), type, modified: 0, data: {} }
      const made = write(crm, record, data, 'create')
      crm.records.push(record)
      return made
    },
    [`PUT ${CrmResource.OBJECTS}`]: async ({ crm, type, query: { id = '' }, request }) =>
      write(crm, findRecord(crm, { id, type }), values.parse(await request.json()), 'edit'),
  }

  const serve: RestHandler = async (request, person) => {
    const url = new URL(request.url)
    const [id, resource = '', type = ''] = url.pathname.split(ROOT)[1]?.split('/') ?? []
    const crm = crmsOf(pbx).find((one) => one.id === id)
    const handler = handlers[`${request.method} ${resource}`]
    await sleep(crmPaceOf(pbx).delayMs)
    try {
      if (!crm || !handler) throw new Refusal(404, 'not_found')
      if (!OPEN_RESOURCES.has(resource) && !crm.users.has(person.extension))
        throw new Refusal(401, CrmAuthErrorCode.UNAUTHORIZED_USER)
      const body = await handler({
        crm,
        person,
        request,
        url,
        type,
        query: Object.fromEntries(url.searchParams),
      })
      return body === undefined ? new Response(null, { status: 204 }) : Response.json(body)
    } catch (error) {
      return refuse(error, 'error')
    }
  }

  const list = () => crmsOf(pbx).map(({ id, name, auth_method }): Integration => ({ id, name, auth_method }))
  return {
    rest: { [`${ROOT}${CrmResource.INTEGRATIONS}`]: () => Response.json(list()), [ROOT]: serve },
    web: crmPages(crmsOf(pbx), signIns),
  }
}
