// The columns of the contact book's table. The server sorts by name and filters by who sees a contact.
import { h } from 'vue'
import { ContactType, type ExternalContact } from '#ui/contacts/contacts.wire.ts'
import ValuesCell from '#ui/contacts/page/ValuesCell.vue'
import { ExternalContactColumnID as Column } from '#ui/contacts/page/ids.ts'
import { departmentList, emailList, phoneList, type ValueList } from '#ui/contacts/page/values.ts'
import { fullNameOf } from '#ui/contacts/records/externalContact.ts'
import { getContactTypeLabel, getScopeLabel } from '#ui/contacts/records/labels.ts'
import { d, t } from '#ui/foundation/internationalisation.ts'
import IconButton from '#ui/kit/buttons/IconButton.vue'
import { store } from '#ui/state/store.ts'
import { getOverflowCellElement } from '#ui/tables/cells.ts'
import type { TableColumn } from '#ui/tables/columns.ts'
import { FilterType } from '#ui/tables/filters/filterValues.ts'

/**
 * Describes each column of the contact table: its width, the value it is sorted or filtered by,
 * and how its cell is drawn. The column helper fills in the defaults, and externalColumns puts the
 * columns in order and passes clicks on to its two callbacks. Headers are translated when the
 * function runs, so they keep the language of that moment until it is called again.
 */
const MS_PER_SECOND = 1000

/**
 * The time is in seconds while Date takes milliseconds: 86400 becomes 86400000, the second of
 * January 1970 in UTC. A time of 0 and one that is no number both give an empty cell, since 0 and
 * NaN are falsy.
 */
function dateOf({ updated_date_time }: ExternalContact): string {
  const date = new Date(updated_date_time * MS_PER_SECOND)
  return date.getTime() ? d(date, 'short') : ''
}

/**
 * The names come in the order of the store's departments, not in that of the contact. An id that
 * the store doesn't know is left out: of 2 and 9, with only 2 known, one name remains.
 */
const departmentsOf = ({ department_ids }: ExternalContact) =>
  store.state.v2Departments.filter(({ id }) => department_ids.includes(id)).map(({ name }) => name)

type Described = TableColumn<ExternalContact>

/**
 * Sorting and filtering are off unless a column asks for them. That works because rest is spread
 * last and so wins over the defaults.
 */
function column(
  id: string,
  header: string,
  [size, minSize]: [number, number],
  rest: Partial<Described>,
): Described {
  return { id, header, size, minSize, enableSorting: false, enableColumnFilter: false, ...rest }
}

export function externalColumns(
  onMore: (event: MouseEvent, others: ValueList) => void,
  onActions: (event: MouseEvent, contact: ExternalContact) => void,
): Described[] {
  // Phone and email cells share this, so both report a click for more values through the same
  // onMore.
  const values = (list: ValueList, placeholder: string) =>
    h(ValuesCell, { list, placeholder, showIcon: true, onMore })
  const visibility = t('external-contacts.contact-visibility')
  return [
    column(Column.NAME, t('contacts.name'), [200, 150], { accessorFn: fullNameOf, enableSorting: true }),
    column(Column.PERSON_TYPE, t('external-contacts.contact-type'), [130, 100], {
      accessorFn: ({ type }) => getContactTypeLabel(type),
    }),
    // With all columns shown, each is at its minimum width. A whole number has to fit there, since one that is cut is
    // of no use.
    column(Column.PHONE, t('preferences.phone'), [200, 200], {
      cell: ({ phones }) => values(phoneList(phones), t('external-contacts.no-phone')),
    }),
    column(Column.EMAIL, t('login.email'), [220, 220], {
      cell: ({ emails }) => values(emailList(emails), t('external-contacts.no-email')),
    }),
    column(Column.COMPANY, t('external-contacts.company'), [170, 130], {
      // A company of nothing but blanks counts as none and gets the grey placeholder.
      cell: ({ company }) =>
        company.trim()
          ? getOverflowCellElement(company)
          : h('span', { style: 'color: var(--text-secondary)' }, t('external-contacts.no-company')),
    }),
    column(Column.NOTES, t('voice.notes'), [200, 150], { accessorFn: ({ notes }) => notes }),
    column(Column.CONTACT_TYPE, visibility, [160, 120], {
      // The value is the bare scope, so filtering doesn't depend on the translated label that the
      // cell shows.
      accessorFn: ({ scope }) => scope,
      // A contact of departments shows the scope's label, a slash and its department names; for
      // other scopes the label is all there is.
      cell: (contact) =>
        contact.scope === ContactType.DEPARTMENT
          ? h(ValuesCell, {
              list: departmentList(departmentsOf(contact)),
              prefix: `${getScopeLabel(contact.scope)}/`,
              onMore,
            })
          : getScopeLabel(contact.scope),
      enableColumnFilter: true,
      meta: { filterType: FilterType.CONTACT_TYPE, filterTitle: visibility },
    }),
    column(Column.CONTACT_OWNER, t('external-contacts.contact-owner'), [170, 130], {
      accessorFn: ({ contact_owner_name }) => contact_owner_name,
    }),
    column(Column.LAST_UPDATED, t('external-contacts.last-updated'), [120, 110], { accessorFn: dateOf }),
    column(Column.UPDATED_BY, t('external-contacts.updated-by'), [150, 120], {
      accessorFn: ({ updated_by }) => updated_by,
    }),
    column(Column.ACTIONS, t('dashboard.actions'), [80, 80], {
      cell(contact) {
        const { permissions } = contact
        // One of these three permissions is enough to enable the button. A contact without
        // permissions gets a disabled one, whose label says that there is nothing to choose.
        const isEnabled = !!permissions && (permissions.edit || permissions.delete || permissions.scopeChange)
        return h(IconButton, {
          icon: 'ellipsis',
          label: t(isEnabled ? 'dashboard.select-action' : 'external-contacts.no-actions-available'),
          disabled: !isEnabled,
          'aria-haspopup': 'menu',
          // The contact is passed along with the event, because the one callback serves the
          // buttons of all rows.
          onClick: (event: MouseEvent) => onActions(event, contact),
        })
      },
      enableResizing: false,
      meta: { pinned: 'right' },
    }),
  ]
}
