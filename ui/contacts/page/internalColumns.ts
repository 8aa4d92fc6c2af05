// The columns of the table of colleagues.
import { computed, h } from 'vue'
import { sortedDepartments } from '#ui/contacts/directory/colleagues.ts'
import LoggedDevices from '#ui/contacts/info/LoggedDevices.vue'
import NameCell from '#ui/contacts/page/NameCell.vue'
import PresenceCell from '#ui/contacts/page/PresenceCell.vue'
import ValuesCell from '#ui/contacts/page/ValuesCell.vue'
import {
  comparers,
  departmentFilter,
  hasNumber,
  listedColleagues,
  MY_DEPARTMENTS_FILTER_ID,
  PRESENCE_STATUS_FILTER_OPTIONS,
} from '#ui/contacts/page/colleagueRules.ts'
import { emailList, phoneList, smsList, type ValueList } from '#ui/contacts/page/values.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import type { Contact } from '#ui/state/directory/contact.ts'
import { store } from '#ui/state/store.ts'
import type { TableColumn } from '#ui/tables/columns.ts'
import { advancedCheckboxFilter, checkboxFilter } from '#ui/tables/filters/filterFunctions.ts'
import { FilterType } from '#ui/tables/filters/filterValues.ts'
import { statusWord } from '#ui/widgets/avatar/presenceTexts.ts'

/** All presences, looked up once: a sort by presence asks for every colleague's in each frame. */
const presences = computed(() => store.state.presence.presence.byExtension)
const presenceOf = ({ extension }: Contact) => presences.value.get(extension)
const phonesOf = ({ mobile_phones }: Contact) =>
  mobile_phones.flatMap((phone) => Object.entries(phone)).map(([number, label]) => ({ number, label }))
const smsNumbersOf = ({ sms_numbers }: Contact) => sms_numbers.map(({ number }) => number).filter(Boolean)

const plain = { enableSorting: false, enableColumnFilter: false }

export function internalColumns(
  isActiveRow: (rowId: string) => boolean,
  onMore: (event: MouseEvent, others: ValueList) => void,
): TableColumn<Contact>[] {
  const { byName, byPresence } = comparers()
  const values = (list: ValueList) => h(ValuesCell, { list, onMore })
  return [
    {
      id: 'name',
      header: t('contacts.name'),
      // The line break keeps a search text from matching the end of the name together with the extension.
      accessorFn: ({ name, extension }) => `${name}\n${extension}`,
      cell: (contact, rowId) => h(NameCell, { contact, isActive: () => isActiveRow(rowId) }),
      sortingFn: byName,
      enableColumnFilter: false,
      size: 330,
      minSize: 232,
    },
    {
      id: 'extension',
      header: t('presence.presence'),
      accessorFn: (contact) => String(presenceOf(contact)?.status_icon ?? ''),
      cell: ({ extension }) => h(PresenceCell, { extension }),
      sortingFn: byPresence,
      // Leaves room for "Do not disturb", which may come at any time.
      minSize: 124,
      filterFn: checkboxFilter,
      meta: {
        live: true,
        searchable: false,
        filterType: FilterType.SEARCHABLE_CHECKBOX,
        filterTitle: t('filters.headers.contacts.filter-presence'),
        uniqueValues: PRESENCE_STATUS_FILTER_OPTIONS.map((status) => ({
          id: String(status),
          value: statusWord(status),
        })),
      },
    },
    { ...plain, id: 'title', header: t('contacts.title'), accessorFn: ({ title }) => title },
    {
      id: 'departments',
      header: t('contacts.department', 1),
      accessorFn: ({ departments }) => departments,
      enableSorting: false,
      filterFn: departmentFilter,
      meta: {
        filterType: FilterType.SEARCHABLE_CHECKBOX,
        filterTitle: t('filters.headers.contacts.filter-departments'),
        uniqueValues: () => [
          { id: MY_DEPARTMENTS_FILTER_ID, value: t('contacts.my-departments') },
          ...sortedDepartments(),
        ],
      },
    },
    { ...plain, id: 'location', header: t('contacts.location'), accessorFn: ({ location }) => location },
    {
      ...plain,
      id: 'mobile_phones',
      header: t('preferences.phone'),
      accessorFn: (contact) => phonesOf(contact).map(({ number }) => number),
      cell: (contact) => values(phoneList(phonesOf(contact))),
      meta: { searchFn: hasNumber },
    },
    {
      ...plain,
      id: 'email',
      header: t('navigation.email'),
      accessorFn: ({ email }) => email,
      cell: ({ email }) => values(emailList([{ email }])),
    },
    {
      id: 'devices',
      header: t('agent.logged-devices'),
      accessorFn: (contact) => presenceOf(contact)?.devices ?? [],
      cell: (contact) => h(LoggedDevices, { contact, showDeviceText: false }),
      enableSorting: false,
      filterFn: advancedCheckboxFilter,
      meta: {
        live: true,
        searchable: false,
        filterType: FilterType.LOGIC_CHECKBOX,
        filterTitle: t('filters.headers.contacts.filter-logged-devices'),
        uniqueValues: [
          { id: 'Desktop', value: t('devices.desktop') },
          { id: 'Mobile', value: t('devices.mobile') },
          { id: 'Web', value: t('devices.web') },
        ],
      },
    },
    {
      id: 'smsNumbers',
      header: t('sms.sms-number'),
      accessorFn: smsNumbersOf,
      cell: ({ sms_numbers }) => values(smsList(sms_numbers)),
      // A whole number fits, since the last column has no edge by which the user could widen it.
      minSize: 170,
      enableSorting: false,
      filterFn: checkboxFilter,
      meta: {
        searchFn: hasNumber,
        filterType: FilterType.SEARCHABLE_CHECKBOX,
        filterTitle: t('sms.sms-number'),
        uniqueValues: () => [...new Set(listedColleagues.value.flatMap(smsNumbersOf))],
      },
    },
  ]
}
