// The other side of a conversation, whatever its channel, and its link to the contact book.
import type { ExternalContact } from '#ui/contacts/contacts.wire.ts'
import type { CustomerInfo } from '#ui/contacts/form/formTypes.ts'
import type { CardPerson } from '#ui/widgets/contactCard/cardPerson.ts'

/** As much of a contact as a link may hold. */
export type Linkable = Pick<ExternalContact, 'id' | 'first_name' | 'last_name' | 'company' | 'type'> &
  Partial<Pick<ExternalContact, 'phones' | 'emails'>>

export interface Customer {
  /** The conversation's. */
  id: string
  person: CardPerson
  /** As the channel has it; a new contact begins with that. */
  defaultCustomerInfo: CustomerInfo
  /** A colleague has no place in the book. */
  isLinkable: boolean
  isLinked: boolean
  /** Comes later than the link itself. */
  linkedContact?: ExternalContact | null
  /** Those who may be the customer. */
  suggestedMatches: readonly Linkable[]
  /** The same to choose from, with all that the book has; nothing when they can't be had. */
  findMatches: () => Promise<readonly ExternalContact[] | undefined>
  /** Also after an edit of the linked contact. Answers whether it was done, and tells the user if not. */
  link: (contact: Linkable) => Promise<boolean>
  unlink: () => Promise<boolean>
}
