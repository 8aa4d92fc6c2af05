// What the requests to the contact book share: the checks before they leave, and the words in which they fail.
import type { ContactsConfigResponse, ScopeRights } from '#ui/contacts/contacts.wire.ts'
import { hasTexts, isRecord, toError } from '#ui/foundation/checks.ts'
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { ApiError } from '#ui/session/rest/apiClient.ts'

/** The message of a list request that its caller has superseded. */
export const REQUEST_ABORTED = 'request_aborted'

/** An id may come from the page's address, and the request carries the user's token: it must stay one segment. */
export function idSegment(id: string, purpose: string): string {
  if (!id) throw new Error(`Contact ID is required to ${purpose}`)
  if (id === '.' || id === '..') throw new Error(`Contact ID is not valid to ${purpose}`)
  return encodeURIComponent(id)
}

/** The named fields in their order, none of them blank. */
export function validateLinkParams<Name extends string>(
  link: Partial<Record<Name, string>>,
  ...names: Name[]
): Record<string, string | undefined> {
  const missing = names.find((name) => !link[name]?.trim())
  if (missing) throw new Error(`${missing} is required for link operation`)
  return Object.fromEntries(names.map((name) => [name, link[name]]))
}

/** What the server said, or else what went wrong on the way. */
export function serverMessage(error: unknown): string {
  const body = error instanceof ApiError ? error.response?.data : undefined
  return (hasTexts(body, 'message') && body.message) || toError(error).message || 'Unknown error'
}

/** The HTTP status with which the PBX refused an operation of `ContactService`; undefined for any other failure. */
export function refusalStatus(error: unknown): number | undefined {
  const { cause } = toError(error)
  return cause instanceof ApiError ? cause.response?.status : undefined
}

/** What to tell of a failure: a contact may have been deleted, or merged, since it was last seen. */
export const failureText = (error: unknown, otherwise: MessageKey): string =>
  t(refusalStatus(error) === 404 ? 'external-contacts.contact-gone' : otherwise)

function readRights(rights: unknown): ScopeRights {
  const { create, csv } = isRecord(rights) ? rights : {}
  return { create: create === true, csv: csv === true }
}

/** A right that isn't named isn't given. */
export function readConfig(answer: unknown): ContactsConfigResponse {
  if (!isRecord(answer)) throw new TypeError('The answer is no configuration')
  const departments = Array.isArray(answer.department) ? answer.department.filter(isRecord) : []
  return {
    ...answer,
    global: readRights(answer.global),
    private: readRights(answer.private),
    department: departments.map(({ id, permissions }) => ({
      id: String(id),
      permissions: readRights(permissions),
    })),
  }
}
