// Whom an outside number belongs to, as a CRM or the PBX's contact book says.

export interface ContactMatch {
  name: string
  source: string
  contactId: string
  /** These two only from a CRM. */
  integrationId?: string
  objectType?: string
}
