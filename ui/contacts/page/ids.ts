// The names under which the contacts page keeps its state, in the store and in the address.

export const ContactsTabIndices = { INTERNAL: 0, EXTERNAL: 1 } as const

export const INTERNAL_TABLE = 'internalContacts'
export const EXTERNAL_TABLE = 'externalContacts'

/** The columns of the contact book. Some also name what a row's panel shows. */
export const ExternalContactColumnID = {
  NAME: 'name',
  PERSON_TYPE: 'personType',
  PHONE: 'phone',
  EMAIL: 'email',
  COMPANY: 'company',
  NOTES: 'notes',
  CONTACT_TYPE: 'contactType',
  CONTACT_OWNER: 'contactOwner',
  LAST_UPDATED: 'lastUpdated',
  UPDATED_BY: 'updatedBy',
  ACTIONS: 'actions',
  SMS_NUMBER: 'smsNumber',
} as const
