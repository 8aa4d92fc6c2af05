// In the second way the PBX has several tenants, and puts the code of each before what belongs to it.
import { DEFAULT_TENANT } from '#ui/contacts/contacts.wire.ts'
import { hasAccent } from './accent.ts'

const CODE = '417'

export const tenantCode = (): string => (hasAccent() ? CODE : '')

/** The path of a resource as a PBX with a single tenant has it. */
export const withoutTenant = (path: string): string =>
  hasAccent() ? path.replace(`/${CODE}/`, `/${DEFAULT_TENANT}/`) : path
