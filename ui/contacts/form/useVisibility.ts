// Who is to see the contact in the form: what the user may choose, and what is asked before others lose sight of it.
import { computed, type Ref } from 'vue'
import { ContactType, type ExternalContact } from '#ui/contacts/contacts.wire.ts'
import { useExternalContactsStore } from '#ui/contacts/engine/externalContacts.ts'
import type { ContactForm } from '#ui/contacts/form/contactForm.ts'
import { getScopeLabel } from '#ui/contacts/records/labels.ts'
import { t, useAppLocale } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { store } from '#ui/state/store.ts'

const { GLOBAL, PRIVATE, DEPARTMENT } = ContactType

/** @param existing the contact that is being edited */
export function useVisibility(form: Ref<ContactForm>, existing: Readonly<Ref<ExternalContact | undefined>>) {
  const book = useExternalContactsStore()
  const { collator } = useAppLocale()
  const { confirm } = useConfirmDialog()

  const writableIds = computed(
    () =>
      book.contactConfig?.department.flatMap(({ id, permissions }) => (permissions.create ? id : [])) ?? [],
  )
  const departmentsAmong = (ids: readonly string[]) =>
    store.state.v2Departments
      .filter(({ id }) => ids.includes(id))
      .sort((one, other) => collator.value.compare(one.name, other.name))
  const accessibleDepartments = computed(() => departmentsAmong(writableIds.value))
  const readOnlyDepartments = computed(() =>
    departmentsAmong(existing.value?.department_ids.filter((id) => !writableIds.value.includes(id)) ?? []),
  )

  const scopeOptions = computed(() =>
    [GLOBAL, PRIVATE, DEPARTMENT]
      .filter((scope) =>
        scope === DEPARTMENT ? writableIds.value.length > 0 : book.contactConfig?.[scope].create,
      )
      .map((value: ContactType) => ({ value, label: getScopeLabel(value) })),
  )
  const isScopePermitted = computed(() => scopeOptions.value.some(({ value }) => value === form.value.scope))

  const lacksDepartment = computed(
    () =>
      form.value.scope === DEPARTMENT &&
      ![...accessibleDepartments.value, ...readOnlyDepartments.value].some(({ id }) =>
        form.value.department_ids.includes(id),
      ),
  )

  async function handleContactTypeChangeClick(scope: ContactType): Promise<void> {
    const asked = form.value
    const isAccepted =
      !existing.value ||
      scope !== PRIVATE ||
      (await confirm({
        title: t('external-contacts.changing-contact-type'),
        description: `${t('external-contacts.changing-contact-type-heading')} ${t('external-contacts.changing-contact-type-message')}`,
        confirmLabel: t('common.change'),
        confirmVariant: 'danger',
      }))
    if (isAccepted) asked.scope = scope
  }

  const removingLastAccessibleDepartment = async (): Promise<boolean> =>
    !existing.value ||
    confirm({
      title: t('external-contacts.removing-department'),
      description: t('external-contacts.removing-department-message'),
      confirmLabel: t('common.remove'),
      confirmVariant: 'danger',
    })

  return {
    accessibleDepartments,
    readOnlyDepartments,
    scopeOptions,
    isScopePermitted,
    lacksDepartment,
    handleContactTypeChangeClick,
    removingLastAccessibleDepartment,
  }
}
