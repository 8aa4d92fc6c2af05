// Whom an outside number belongs to, as a CRM or the PBX's contact book says.

export interface ContactMatch {
  name: string
  source: string
  contactId: string
  /** Only a match from a CRM has these two. */
  integrationId?: string
  objectType?: string
}
