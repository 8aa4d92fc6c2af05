// The columns of the table of ring groups' members.
import { h } from 'vue'
import StateCell from '#ui/dashboards/StateCell.vue'
import { detailTables } from '#ui/dashboards/details.ts'
import { phoneStates, unknownPhone } from '#ui/dashboards/members/phoneStates.ts'
import { formatStateDuration } from '#ui/dashboards/members/stateDuration.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import IconButton from '#ui/kit/buttons/IconButton.vue'
import type { ErgMember } from '#ui/state/dashboard.ts'
import { dashboardFacts } from '#ui/state/dashboardFacts.ts'
import { getCellElement, getOverflowCellElement } from '#ui/tables/cells.ts'
import type { TableColumn } from '#ui/tables/columns.ts'
import { checkboxFilter, numberFilter } from '#ui/tables/filters/filterFunctions.ts'
import { FilterType, NumberFilters } from '#ui/tables/filters/filterValues.ts'

/** A member, with those of their groups that the user knows. */
export type MemberRow = ErgMember & { id: string }

const loginStates = () => ({
  'logged-in': { mark: 'available', label: t('presence.logged-in') } as const,
  'logged-out': { mark: 'offline', label: t('agent.logged-out') } as const,
})

const options = (states: Record<string, { label: string }>, ids = Object.keys(states)) =>
  ids.map((id) => ({ id, value: states[id]?.label ?? '' }))

const contains = (text: string, searched: string) => text.toLowerCase().includes(searched.toLowerCase())

const countColumn = (
  id: 'answeredCalls' | 'unansweredCalls',
  header: string,
  filterTitle: string,
): TableColumn<MemberRow> => ({
  id,
  header,
  accessorFn: (member) => member[id],
  cell: (member) => member[id] ?? '–',
  enableSorting: false,
  filterFn: numberFilter,
  meta: {
    filterType: FilterType.NUMBER,
    filterTitle,
    numberFilterTypes: [NumberFilters.GREATER_THAN, NumberFilters.LESS_THAN, NumberFilters.EQUAL],
    searchable: false,
  },
})

/** @param now in seconds since the epoch */
export function memberColumns(
  now: () => number,
  openInfo: (member: ErgMember) => void,
): TableColumn<MemberRow>[] {
  const phone = phoneStates()
  const login = loginStates()
  const phoneOf = (status: unknown) => phone[String(status)] ?? unknownPhone()
  const loggedIn = ({ enhancedRingGroups }: MemberRow) => enhancedRingGroups.filter(({ dynamic }) => dynamic)
  const loginOf = (member: MemberRow) => (loggedIn(member).length > 0 ? 'logged-in' : 'logged-out')

  const state: TableColumn<MemberRow> = {
    id: 'state',
    header: t('dashboard.state'),
    accessorFn: loginOf,
    cell: (member) => {
      const since = Math.min(...loggedIn(member).map(({ state_since }) => state_since))
      const duration = Number.isFinite(since) ? formatStateDuration(since, now()) : ''
      return h(StateCell, { ...login[loginOf(member)], duration })
    },
    enableSorting: false,
    filterFn: checkboxFilter,
    meta: {
      filterType: FilterType.RADIO,
      filterTitle: t('filters.headers.live-calls.filter-state'),
      filterSearchable: false,
      uniqueValues: options(login),
      searchFn: (value, text) => contains(login[value as keyof typeof login].label, text),
    },
  }
  return [
    {
      id: 'member',
      header: t('dashboard.member', 1),
      accessorFn: ({ name }) => name,
      cell: (member) =>
        getCellElement(() => getOverflowCellElement(member.name), {
          showButton: true,
          button: () =>
            h(IconButton, {
              icon: 'info',
              small: true,
              label: t('dashboard.member-state-engagement-info'),
              onClick: () => openInfo(member),
            }),
        }),
      enableSorting: false,
      minSize: 180,
      meta: { filterTitle: t('filters.headers.common.filter-names') },
    },
    {
      id: 'number',
      header: t('contacts.number'),
      accessorFn: ({ number }) => number,
      enableSorting: false,
    },
    {
      id: 'phoneStatus',
      header: t('presence.phone-status'),
      accessorFn: ({ phoneStatus }) => String(phoneStatus),
      cell: ({ phoneStatus, inStatusSince }) =>
        h(StateCell, { ...phoneOf(phoneStatus), duration: formatStateDuration(inStatusSince, now()) }),
      enableSorting: false,
      filterFn: checkboxFilter,
      meta: {
        filterType: FilterType.SEARCHABLE_CHECKBOX,
        filterTitle: t('presence.phone-status'),
        filterSearchable: false,
        uniqueValues: options(phone, ['0', '1', '2']),
        searchFn: (status, text) => contains(phoneOf(status).label, text),
      },
    },
    ...(dashboardFacts.ergs().some(({ login_required }) => login_required) ? [state] : []),
    {
      id: detailTables.members.columnId,
      header: t('dashboard.erg'),
      accessorFn: ({ enhancedRingGroups }) => enhancedRingGroups.map(({ queue_name }) => queue_name),
      enableSorting: false,
      filterFn: checkboxFilter,
      meta: {
        filterType: FilterType.SEARCHABLE_CHECKBOX,
        filterTitle: t('filters.headers.live-calls.filter-ergs'),
        uniqueValues: () => dashboardFacts.ergs().map(({ name }) => name),
      },
    },
    countColumn('answeredCalls', t('dashboard.answered-calls'), t('filters.headers.queues.filter-answered')),
    countColumn(
      'unansweredCalls',
      t('dashboard.unanswered-calls'),
      t('filters.headers.queues.filter-unanswered'),
    ),
  ]
}
