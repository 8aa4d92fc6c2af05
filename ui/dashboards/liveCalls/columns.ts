// The columns of the table of live calls.
import { h } from 'vue'
import StateCell from '#ui/dashboards/StateCell.vue'
import { detailTables } from '#ui/dashboards/details.ts'
import type { LiveCall } from '#ui/dashboards/liveCalls/useLiveCalls.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { formatClockTime, parseTimeStringToSeconds } from '#ui/foundation/time/duration.ts'
import { dashboardFacts } from '#ui/state/dashboardFacts.ts'
import { readableNumber } from '#ui/state/directory/phoneNumber.ts'
import type { TableColumn } from '#ui/tables/columns.ts'
import { checkboxFilter, numberFilter } from '#ui/tables/filters/filterFunctions.ts'
import { FilterType, isComparison, NumberFilters } from '#ui/tables/filters/filterValues.ts'
import type { StateMarkName } from '#ui/widgets/avatar/stateMarks.ts'

interface CallState {
  mark: StateMarkName
  label: string
  live?: boolean
}

const contains = (text: string, searched: string) => text.toLowerCase().includes(searched.toLowerCase())

/** @param now in seconds since the epoch */
export function liveCallColumns(now: () => number): TableColumn<LiveCall>[] {
  // The clocks of the PBX and of this computer may differ.
  const secondsInState = ({ answered_time, entry_time }: LiveCall) =>
    Math.max(0, now() - (answered_time || entry_time))
  // Looked up once: a poll may bring thousands of calls.
  const unassigned = t('cc.unassigned')
  const unknown: CallState = { mark: 'offline', label: t('presence.unknown') }
  const states: Record<string, CallState> = {
    waiting: { mark: 'away', label: t('cc.ticket-statuses.waiting') },
    active: { mark: 'on-call', label: t('common.connected'), live: true },
  }
  const stateOf = (status: string) => states[status] ?? unknown
  return [
    {
      id: detailTables['live-calls'].columnId,
      header: t('dashboard.erg-name'),
      accessorFn: ({ queue_name }) => queue_name,
      enableSorting: false,
      filterFn: checkboxFilter,
      meta: {
        filterType: FilterType.SEARCHABLE_CHECKBOX,
        filterTitle: t('filters.headers.live-calls.filter-ergs'),
        uniqueValues: () => dashboardFacts.ergs().map(({ name }) => name),
      },
    },
    {
      id: 'callId',
      header: t('dashboard.call-id'),
      accessorFn: ({ id }) => id,
      enableSorting: false,
    },
    {
      id: 'member',
      header: t('dashboard.member', 1),
      accessorFn: ({ agent_name }) => agent_name || unassigned,
      cell: ({ agent_name }) =>
        agent_name || h('span', { style: { color: 'var(--text-secondary)' } }, unassigned),
      enableSorting: false,
      meta: { filterTitle: t('filters.headers.common.filter-names') },
    },
    {
      id: 'callerId',
      header: t('bottom-bar.callerid'),
      accessorFn: ({ caller_number, caller_name }) =>
        caller_name ? `${caller_number} (${caller_name})` : caller_number,
      cell: ({ caller_number, caller_name }) => {
        const number = readableNumber(caller_number)
        return caller_name ? `${number} (${caller_name})` : number
      },
      enableSorting: false,
    },
    {
      id: 'state',
      header: t('dashboard.state'),
      accessorFn: ({ status }) => status,
      cell: ({ status }) => h(StateCell, stateOf(status)),
      enableSorting: false,
      filterFn: checkboxFilter,
      meta: {
        filterType: FilterType.RADIO,
        filterTitle: t('filters.headers.live-calls.filter-state'),
        filterSearchable: false,
        uniqueValues: Object.entries(states).map(([id, { label }]) => ({ id, value: label })),
        searchFn: (status, text) => contains(stateOf(String(status)).label, text),
      },
    },
    {
      id: 'timeInState',
      header: t('agent.time-in-state'),
      accessorFn: secondsInState,
      cell: (call) => formatClockTime(secondsInState(call)).padStart(8, '0'),
      enableSorting: false,
      filterFn: (row, id, filter) => {
        if (!isComparison(filter)) return true
        const value = parseTimeStringToSeconds(String(filter.value))
        return Number.isNaN(value) || numberFilter(row, id, { ...filter, value })
      },
      meta: {
        filterType: FilterType.TIME,
        filterTitle: t('filters.headers.agents.filter-time-in-state'),
        numberFilterTypes: [NumberFilters.GREATER_THAN, NumberFilters.LESS_THAN],
        timeWithSeconds: true,
        searchable: false,
        live: true,
      },
    },
  ]
}
