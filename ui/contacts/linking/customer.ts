// The other side of a conversation, whatever its channel, and its link to the contact book.
import type { ExternalContact } from '#ui/contacts/contacts.wire.ts'
import type { CustomerInfo } from '#ui/contacts/form/formTypes.ts'
import type { CardPerson } from '#ui/widgets/contactCard/cardPerson.ts'

/** As much of a contact as a link may hold. */
export type Linkable = Pick<ExternalContact, 'id' | 'first_name' | 'last_name' | 'company' | 'type'> &
  Partial<Pick<ExternalContact, 'phones' | 'emails'>>

export interface Customer {
  /** The conversation's id. */
  id: string
  person: CardPerson
  /** What the channel knows of the customer. A new contact begins with that. */
  defaultCustomerInfo: CustomerInfo
  /** False for a colleague, who has no place in the book. */
  isLinkable: boolean
  isLinked: boolean
  /** The linked contact with all its data, which come later than the link itself. */
  linkedContact?: ExternalContact | null
  /** The contacts who may be the customer. */
  suggestedMatches: readonly Linkable[]
  /** The contacts who may be the customer, with all that the book has of them; undefined when they can't be had. */
  findMatches: () => Promise<readonly ExternalContact[] | undefined>
  /**
   * Links a contact, or renews the link after the contact was edited. Gives whether it was done, and tells the user if
   * not.
   */
  link: (contact: Linkable) => Promise<boolean>
  unlink: () => Promise<boolean>
}
