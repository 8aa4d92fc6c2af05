// Before each test: Nora's client of the CRMs, with a PBX of its own in this process and the store filled.
import '#ui/testing/store.ts'
import '#ui/calls/engine/register.ts'
import { beforeEach, vi } from 'vitest'
import { CrmControl } from '#sandbox/control/crm.ts'
import { Pbx } from '#sandbox/pbx.ts'
import { findHandler } from '#sandbox/server/web.ts'
import { contacts } from '#sandbox/services/contacts.ts'
import { crm } from '#sandbox/services/crm/index.ts'
import { reach } from '#ui/testing/endings.ts'
import { ContactService } from '#ui/contacts/engine/contactService.ts'
import { IntegrationManager } from '#ui/crm/engine/integrationManager.ts'
import * as loaders from '#ui/crm/engine/loaders.ts'
import { integrations } from '#ui/crm/engine/register.ts'
import { ApiClient } from '#ui/session/rest/apiClient.ts'

export const manager = IntegrationManager.getInstance()

export const local = {} as {
  control: CrmControl
  /** Ends the client's session and begins the next. */
  reconnect: () => void
  /** The requests that have come, each like "GET tidewater/status". */
  asked: string[]
  /** Runs before the PBX hears a request; it may keep it waiting, or answer in its place. */
  onTheWay: (request: string) => Response | Promise<Response | undefined> | undefined
}

/** Gives this status to the next request that begins so. */
export function answerOnce(beginning: string, status: number): void {
  local.onTheWay = (request) => {
    if (!request.startsWith(beginning)) return undefined
    local.onTheWay = () => undefined
    return new Response(null, { status })
  }
}

/** Keeps all requests waiting until the returned function is called. */
export function holdRequests(): () => void {
  const gate = Promise.withResolvers<undefined>()
  local.onTheWay = () => gate.promise
  return () => gate.resolve(undefined)
}

beforeEach(async () => {
  const pbx = new Pbx([contacts, crm], () => undefined)
  const nora = pbx.company.findAccount('nora@larkfield.test')
  Object.assign(local, { control: new CrmControl(pbx), asked: [], onTheWay: () => undefined })
  vi.stubGlobal('fetch', async (address: string, { method = 'GET', body }: RequestInit) => {
    const { pathname, search } = new URL(address)
    const request = `${method} ${pathname.replace('/default/crm/', '')}${search}`
    local.asked.push(request)
    const instead = await local.onTheWay(request)
    return (
      instead ?? (nora && findHandler(pbx.rest, pathname)?.(new Request(address, { method, body }), nora))
    )
  })
  const client = new ApiClient()
  client.addRequestHook((request) => ({ ...request, baseURL: 'https://pbx.test' }))
  local.reconnect = () => {
    reach('link')
    manager.initialize(client, 'default')
  }
  local.reconnect()
  ContactService.getInstance().initialize(client, 'default')
  await loaders.fetchAndStoreActiveCRMIntegrations()
  await loaders.fetchAndStoreActiveCRMIntegrationsStatus()
  await vi.waitUntil(() => integrations.dataModelsOf('tidewater').length > 0, { interval: 1 })
  local.asked.length = 0
})
