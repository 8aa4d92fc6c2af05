// What a user may do with a contact of the book, as the entries of its row's panel.
import type { ExternalContact } from '#ui/contacts/contacts.wire.ts'
import { failureText, refusalStatus } from '#ui/contacts/engine/contactRequests.ts'
import { ContactService } from '#ui/contacts/engine/contactService.ts'
import { fullNameOf } from '#ui/contacts/records/externalContact.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { useModalsStore } from '#ui/state/modals.ts'
import { openRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { store } from '#ui/state/store.ts'
import { entriesOf, type MenuEntry } from '#ui/widgets/contextMenu/entries.ts'

/**
 * Turns a contact's permissions into the entries of its menu and carries out those that need more
 * than a change of route. Deleting asks first, and calls onDeleted once the contact is gone, so
 * that the caller can update its list. Failures end in a toast and are not thrown on to the menu.
 */
async function deleteContact(contact: ExternalContact, onDeleted: () => void): Promise<void> {
  const isConfirmed = await useConfirmDialog().confirm({
    title: t('external-contacts.delete-contact-title'),
    about: fullNameOf(contact),
    description: t('external-contacts.delete-contact'),
    confirmLabel: t('common.delete'),
    confirmVariant: 'danger',
  })
  if (!isConfirmed) return
  try {
    await ContactService.getInstance().deleteContact(contact.id)
  } catch (error) {
    // Somebody else may have deleted the contact already, which is no failure.
    if (refusalStatus(error) !== 404) {
      toast.error(t('external-contacts.contact-failed-delete'))
      return
    }
  }
  // Reached after a deletion and after a 404 alike, so onDeleted also runs for a contact that
  // somebody else removed.
  toast.success(t('external-contacts.contact-deleted'))
  onDeleted()
}

async function showHistory(id: string): Promise<void> {
  try {
    // The contact is loaded afresh before the modal is toggled. If that fails, the toggle is never
    // called and the modal stays as it was.
    useModalsStore().toggleDisplayContactHistoryModal(await ContactService.getInstance().getContact(id))
  } catch (error) {
    toast.error(failureText(error, 'external-contacts.error-loading-contact'))
  }
}

/**
 * A contact may come without permissions. Each condition is then undefined, and only the history
 * can remain, which depends on the edition and not on the contact.
 */
export function managementEntries(contact: ExternalContact, onDeleted: () => void): MenuEntry[] {
  const { id: contactId, permissions } = contact
  const entries = entriesOf(
    [
      permissions?.edit && {
        text: `${t('common.view')}/${t('common.edit')}`,
        icon: 'pencil',
        choose: () =>
          openRoute({ name: RouteNames.ADD_EXTERNAL_CONTACT, query: { edit: 'true', contactId } }),
      },
      permissions?.merge && {
        text: t('external-contacts.merge.label'),
        icon: 'merge',
        // The contact of this row becomes the one that stays, as the merge page reads contactId as
        // its primary.
        choose: () => openRoute({ name: RouteNames.MERGE_CONTACTS, query: { contactId } }),
      },
      store.getters.isContactCenterEdition && {
        text: t('external-contacts.history'),
        icon: 'rotate-ccw-clock',
        choose: () => showHistory(contactId),
      },
    ],
    [
      permissions?.delete && {
        text: t('common.delete'),
        icon: 'delete',
        isDanger: true,
        choose: () => deleteContact(contact, onDeleted),
      },
    ],
  )
  // An entry without an action takes the place of an empty menu. A contact with nothing but the
  // scopeChange permission gets it outside the contact center edition, since no entry above
  // belongs to that permission.
  return entries.length > 0 ? entries : [{ text: t('external-contacts.no-actions-available') }]
}
