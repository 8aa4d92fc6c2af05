// Saves contacts in the book, and links conversations to them when the user agrees. The whole page can tell while it
// does.
import type { ContactFields, ExternalContact } from '#ui/contacts/contacts.wire.ts'
import { during, isCreating, isUpdating } from '#ui/contacts/engine/busyFlags.ts'
import { refusalStatus } from '#ui/contacts/engine/contactRequests.ts'
import {
  areFormsEqual,
  bodyOf,
  clashingFields,
  formOf,
  withCurrentValues,
  type ContactForm,
} from '#ui/contacts/form/contactForm.ts'
import type { Customer, Linkable } from '#ui/contacts/linking/customer.ts'
import { fullNameOf } from '#ui/contacts/records/externalContact.ts'
import { FIELD_LABELS, getFieldText } from '#ui/contacts/records/labels.ts'
import { t, tLabel } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { contactServiceKey, useService } from '#ui/session/rest/services.ts'

/**
 * Whether the PBX has left the last new contact without an answer. It may have saved it all the same, and the next try
 * must not save it twice.
 */
let isUnanswered = false

export function useContacts() {
  const service = useService(contactServiceKey)
  const { confirm } = useConfirmDialog()

  async function findSaved(fields: ContactFields): Promise<ExternalContact | undefined> {
    const { contacts } = await service.getExternalContacts({ filters: { search: fields.last_name } })
    return contacts.find((contact) => areFormsEqual(formOf(contact), formOf(fields)))
  }

  async function createContact(fields: ContactFields): Promise<ExternalContact> {
    try {
      const contact = (isUnanswered && (await findSaved(fields))) || (await service.createContact(fields))
      isUnanswered = false
      return contact
    } catch (error) {
      // From 500 on, it may be a proxy that has lost patience with the PBX.
      isUnanswered = (refusalStatus(error) ?? 500) >= 500
      throw error
    }
  }

  /**
   * Saves the user's changes. The PBX takes a contact only as a whole, so they are applied to what it is by now.
   * Resolves to nothing when the user would rather keep what a colleague has written in the same fields.
   * @param began what the form was filled with
   */
  async function updateContact(
    id: string,
    form: ContactForm,
    began: ContactForm,
    known = began,
  ): Promise<ExternalContact | undefined> {
    const now = formOf(await during('updating', service.getContact(id)))
    const clashes = clashingFields(form, began, now, known)
    if (clashes.length === 0)
      return during('updating', service.editContact(id, bodyOf(withCurrentValues(form, began, now))))
    const isConfirmed = await confirm({
      title: t('external-contacts.edit-contact'),
      about: fullNameOf(now),
      description: [
        t('external-contacts.changed-meanwhile'),
        ...clashes.map(
          (field) =>
            `${tLabel(FIELD_LABELS[field])} ${getFieldText(now, field) || t('external-contacts.merge.no-value')}`,
        ),
      ],
      confirmLabel: t('common.save'),
      size: 'md',
    })
    return isConfirmed ? updateContact(id, form, began, now) : undefined
  }

  /** Links a contact to a customer if the user agrees, and gives whether they are linked. */
  async function linkContact(contact: Linkable, customer: Customer): Promise<boolean> {
    const named = { contact_name: fullNameOf(contact) }
    const isConfirmed = await confirm({
      title: t('external-contacts.link-to-existing-contact'),
      description: [t('external-contacts.link-are-you-sure', named), t('external-contacts.link-note', named)],
      confirmLabel: t('crm.link'),
      size: 'md',
    })
    return isConfirmed && customer.link(contact)
  }

  /** Removes the link if the user agrees, and gives whether it is gone. */
  async function unlinkContact(customer: Customer): Promise<boolean> {
    // The link is taken now, since a colleague may change it while the question stands.
    const { unlink } = customer
    const isConfirmed = await confirm({
      title: t('external-contacts.unlink-contact'),
      description: t('external-contacts.are-you-sure-unlink'),
      confirmLabel: t('crm.unlink'),
      confirmVariant: 'danger',
    })
    return isConfirmed && unlink()
  }

  return {
    isCreating,
    isUpdating,
    createContact: (fields: ContactFields) => during('creating', createContact(fields)),
    updateContact,
    linkContact,
    unlinkContact,
  }
}
