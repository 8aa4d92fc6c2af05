// @vitest-environment happy-dom
// The client of the contact book, against the local PBX's service.
import '#ui/testing/store.ts'
import '#ui/state/pinia.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { contactsForm } from '#sandbox/accent/contacts.ts'
import { Pbx } from '#sandbox/pbx.ts'
import { findHandler } from '#sandbox/server/web.ts'
import { contacts } from '#sandbox/services/contacts.ts'
import type { ContactFields } from '#ui/contacts/contacts.wire.ts'
import { refusalStatus } from '#ui/contacts/engine/contactRequests.ts'
import { ContactService } from '#ui/contacts/engine/contactService.ts'
import { useExternalContactsStore } from '#ui/contacts/engine/externalContacts.ts'
import { FileStatus } from '#ui/foundation/values/fileStatus.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { ApiClient } from '#ui/session/rest/apiClient.ts'

let service: ContactService
let user: string
let asked: string[]
/** Called when the PBX has answered, before the client gets that. It may give another answer. */
let onTheWay: (path: string) => unknown
/** Changes the text of an answer. */
let speak: (json: string) => string

beforeEach(() => {
  const pbx = new Pbx([contacts], () => undefined)
  ;[user, asked, onTheWay, speak] = ['nora', [], () => undefined, (json) => json]
  vi.stubGlobal('fetch', async (address: string, { method, body }: RequestInit) => {
    const { pathname, search } = new URL(address)
    asked.push(pathname + search)
    const person = pbx.company.findAccount(`${user}@larkfield.test`)
    const answer =
      person && (await findHandler(pbx.rest, pathname)?.(new Request(address, { method, body }), person))
    return onTheWay(pathname) ?? (answer?.body ? new Response(speak(await answer.text()), answer) : answer)
  })
  const client = new ApiClient()
  // The test replaces `fetch`. An upload that reports its progress wouldn't use it.
  client.addRequestHook((request) => ({
    ...request,
    baseURL: 'https://pbx.test',
    onUploadProgress: undefined,
  }))
  service = new ContactService()
  jobs.$reset()
  setTimeout(() => service.initialize(client, 'default'))
})

const jobs = useExternalContactsStore()
const lead: ContactFields = {
  type: 'lead',
  first_name: 'Ida',
  last_name: 'Zorn',
  scope: 'department',
  department_ids: ['1'],
  company: '',
  fb_user_id: '',
  notes: '',
  phones: [{ number: '+1 202 555 0403', label: 'work' }],
  emails: [],
}
const file = () =>
  new File(['first_name,last_name,phone\r\n"Zed, ""Z""",Ash,555\nZoe,Ash,555\n,,556\n'], 'leads.csv')
const failureOf = (operation: Promise<unknown>) =>
  operation.then(
    () => new Error('It worked'),
    (error: unknown) => error as Error,
  )

test('a list waits for the start, and sends only what narrows it', async () => {
  await service.getExternalContacts({ filters: { search: '  ' }, scope: 'all', departmentIds: [] })
  const page = await service.getExternalContacts({
    filters: { search: ' es ' },
    departmentIds: ['1', '3'],
    sort: 0,
    limit: 1,
  })
  expect(asked).toEqual([
    '/default/v2/contacts?offset=0&limit=50',
    '/default/v2/contacts?offset=0&limit=1&search=es&department_id=1&department_id=3&sort=0',
  ])
  expect(page.contacts).toHaveLength(1)
})

test("a department's contact is its members' only, and a refusal is told by its status", async () => {
  const { id } = await service.createContact(lead)
  expect((await service.searchContactsByField('phone', '0012025550403')).contacts).toMatchObject([{ id }])
  const found = async () =>
    (await service.getExternalContacts({ filters: { search: lead.last_name } })).contacts
  user = 'tomasz'
  expect(await found()).toMatchObject([{ id }])
  user = 'priya'
  expect(await found()).toEqual([])
  user = 'kwabena'
  expect(refusalStatus(await failureOf(service.getContact(id)))).toBe(404)
  const refused = await failureOf(service.createContact({ ...lead, scope: 'global' }))
  expect([refused.message, refusalStatus(refused)]).toEqual([
    'Failed to create contact: You may not keep contacts there.',
    403,
  ])
  await service.fetchContactConfig()
  expect([jobs.hasCreatePermission, jobs.contactConfig?.global.create]).toEqual([true, false])
})

test('every answer is understood in its other form, too', async () => {
  const readAll = async () => {
    const { contacts: listed } = await service.getExternalContacts()
    const [phone] = listed.flatMap(({ phones }) => phones)
    const conversation = { conversation_id: '7', customer_id: phone?.number ?? '' }
    const { jobs: imports } = await service.fetchAllCsvJobs()
    return {
      listed,
      imports,
      one: await service.getContact('4'),
      rights: await service.fetchContactConfig(),
      link: await service.getLink({ ...conversation, channel: OmniChannel.SMS }),
      status: await service.fetchCsvJobsByIds([4]),
      history: await service.getContactActivities('4'),
    }
  }
  const usual = await readAll()
  speak = contactsForm
  expect(await readAll()).toEqual(usual)
})

test('a merge leaves the one contact', async () => {
  await service.mergeContacts({ ...(await service.getContact('4')), company: 'Skagen' }, ['5', '6'])
  expect((await service.getExternalContacts({ filters: { search: 'Petersen' } })).contacts).toMatchObject([
    { id: '4', company: 'Skagen' },
  ])
})

test('no id leads to another address, and an incomplete link is not sent', async () => {
  await expect(service.deleteContact('..')).rejects.toThrow('not valid')
  await expect(service.getContact('')).rejects.toThrow('Contact ID is required to get contact')
  await expect(
    service.getLink({ conversation_id: '7', customer_id: '   ', channel: OmniChannel.SMS }),
  ).rejects.toThrow(/^customer_id is required/)
  await failureOf(service.getContact('../config?x'))
  expect(asked).toEqual(['/default/v2/contacts/..%2Fconfig%3Fx'])
})

test('a superseded list says so, and a failed one says why', async () => {
  const controller = new AbortController()
  onTheWay = () => controller.abort()
  await expect(service.getExternalContacts({ signal: controller.signal })).rejects.toThrow(
    /^request_aborted$/,
  )
  onTheWay = () => new Response(null, { status: 500 })
  await expect(service.getExternalContacts()).rejects.toThrow('Failed to list contacts: ApiError')
})

test('an upload that the PBX accepted has succeeded, also when its status does not come', async () => {
  onTheWay = (path) => (path.endsWith('/status') ? new Response(null, { status: 500 }) : undefined)
  expect(await service.uploadCsvWithLocalJob(file(), 'global')).toMatchObject({ total: 3 })
  expect(jobs.csvJobsList).toMatchObject([
    { kind: 'remote', id: 13, status: 'in_progress', fileName: 'leads.csv' },
  ])
  onTheWay = () => undefined
  await vi.waitFor(async () =>
    expect(await service.fetchCsvJobsByIds([13])).toMatchObject([
      { status: 'completed', added: 1, updated: 1, failed: 1 },
    ]),
  )
  await service.cancelCsvJob(13)
  expect(jobs.remoteCsvJobsList).toMatchObject([{ status: 'completed' }])
})

test('a cancelled and a refused upload stay in the list', async () => {
  const cancelled = failureOf(service.uploadCsvWithLocalJob(file(), 'global'))
  jobs.cancelLocalCsvJob(jobs.localCsvJobsList[0]?.id ?? '')
  await cancelled
  await failureOf(service.uploadCsvWithLocalJob(file(), 'department', ['2']))
  expect(jobs.csvJobsList).toMatchObject([
    { status: FileStatus.UPLOAD_CANCELLED, abortController: undefined },
    { status: FileStatus.UPLOAD_FAILED, error: 'Failed to upload CSV: You may not import contacts there.' },
  ])
})

test('jobs come page by page, refreshed ones go to the front, and a late report revives none', async () => {
  const first = await service.fetchAllCsvJobs()
  await service.fetchAllCsvJobs(first.jobs.at(-1)?.finishedAt)
  expect([jobs.remoteCsvJobsList.length, jobs.hasMoreCsvJobs, jobs.isLoadingMoreCsvJobs]).toEqual([
    12,
    false,
    false,
  ])
  onTheWay = () => Response.json([{ id: 4, status: 'in_progress' }])
  await service.fetchCsvJobsByIds([4])
  expect(jobs.remoteCsvJobsList.slice(0, 2)).toMatchObject([{ id: 4, status: 'cancelled' }, { id: 12 }])
})

test("an answer that comes after the sign-out is not the next user's", async () => {
  onTheWay = () => {
    service.clearState()
    jobs.$reset()
  }
  await Promise.allSettled([service.fetchContactConfig(), service.uploadCsvWithLocalJob(file(), 'global')])
  expect([jobs.contactConfig, jobs.csvJobsList]).toEqual([null, []])
})
