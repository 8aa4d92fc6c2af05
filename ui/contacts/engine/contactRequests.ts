// What the requests to the contact book share: the checks before they leave, and the words in which they fail.
import type {
  ContactActivitiesResponse,
  ContactLinkSummary,
  ContactsConfigResponse,
  CsvJobsResponse,
  CsvTemplateResponse,
  UploadCsvResponse,
} from '#ui/contacts/contacts.wire.ts'
import { hasTexts, toError } from '#ui/foundation/checks.ts'
import { hasForm, type Form } from '#ui/foundation/forms.ts'
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { ApiError } from '#ui/session/rest/apiClient.ts'

/** The message of a list request that its caller has superseded. */
export const REQUEST_ABORTED = 'request_aborted'

/**
 * A contact's id as one segment of a request's path. It may come from the page's address, and the request carries the
 * user's token, so it must not lead to another path.
 */
export function idSegment(id: string, purpose: string): string {
  if (!id) throw new Error(`Contact ID is required to ${purpose}`)
  if (id === '.' || id === '..') throw new Error(`Contact ID is not valid to ${purpose}`)
  return encodeURIComponent(id)
}

/** The named fields of a link, in their order. It fails if one of them is blank. */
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

/** Reads answers of one form; any other fails the request. */
const reads =
  <Answer>(form: Form) =>
  (answer: unknown): Answer => {
    if (!hasForm(answer, form)) throw new TypeError('The answer lacks what was asked for')
    return answer as Answer
  }

/** A right that isn't named isn't given. */
const rights: Form = { flags: ['create', 'csv'] }

export const readConfig = reads<ContactsConfigResponse>({
  records: { global: rights, private: rights },
  lists: { department: { texts: ['id'], records: { permissions: rights } } },
})

export const readLink = reads<ContactLinkSummary>({
  maybeTexts: ['customer_id', 'conversation_id'],
  lists: { objects: { maybeTexts: ['contact_id'], flags: ['unlinked'] } },
})

export const readActivities = reads<ContactActivitiesResponse>({
  lists: {
    activities: {
      texts: ['conversation_id'],
      maybeTexts: ['subject', 'description', 'agent_id', 'agent_name', 'ext', 'queue_id', 'queue_name'],
      numbers: ['date', 'duration', 'closed_time'],
      flags: ['answered', 'has_recording'],
    },
  },
  flags: ['has_more'],
})

export const readTemplate = reads<CsvTemplateResponse>({ textLists: ['headers'], maybeTexts: ['notes'] })

export const readUpload = reads<UploadCsvResponse>({ numbers: ['id', 'total'] })

export const readJobsPage = reads<CsvJobsResponse>({ flags: ['has_more'] })
