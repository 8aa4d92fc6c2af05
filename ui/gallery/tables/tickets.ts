// Made-up tickets, and columns of every kind for them.
import { h, type Ref } from 'vue'
import { formatClockTime } from '#ui/foundation/time/duration.ts'
import IconButton from '#ui/kit/buttons/IconButton.vue'
import { toast } from '#ui/kit/feedback/toast.ts'
import { getCellElement } from '#ui/tables/cells.ts'
import type { TableColumn } from '#ui/tables/columns.ts'
import {
  advancedCheckboxFilter,
  checkboxFilter,
  dateFilter,
  numberFilter,
  timeFilterFn,
} from '#ui/tables/filters/filterFunctions.ts'
import { FilterType } from '#ui/tables/filters/filterValues.ts'

const FIRST_NAMES = ['Amara', 'Finn', 'Ingrid', 'Mateus', 'Ngaio', 'Priya', 'Søren']
const LAST_NAMES = ['Berg', 'Carvalho', 'Halvorsen', 'Lindqvist', 'Okonkwo', 'Te Rangi']
const DAY = 24 * 60 * 60

export function makeTickets(count: number) {
  // Some are of the next day, which may begin while a test filters by the day.
  const tomorrow = new Date().setHours(36, 0, 0, 0) / 1000
  return Array.from({ length: count }, (_, at) => {
    const pick = (choices: string[]) => choices[at % choices.length] ?? ''
    return {
      id: at + 1,
      name: `${pick(FIRST_NAMES)} ${pick(LAST_NAMES)} ${at + 1}`,
      queue: pick(['Support', 'Orders', 'Workshop', 'Billing', 'Returns']),
      channels: ['Voice', 'Chat', 'E-mail'].filter((_name, bit) => ((at % 7) + 1) & (1 << bit)),
      state: pick(['Open', 'Waiting', 'Closed']),
      messages: at,
      waited: (at * 37) % 7200,
      opened: tomorrow - ((at + 1) % 50) * DAY,
    }
  })
}

export type Ticket = ReturnType<typeof makeTickets>[number]

/** @param elapsed the seconds since the tickets were made */
export function ticketColumns(elapsed: Ref<number>): TableColumn<Ticket>[] {
  const waited = (ticket: Ticket) => ticket.waited + elapsed.value
  const who: TableColumn<Ticket>[] = [
    { id: 'name', header: 'Name', accessorFn: ({ name }) => name, minSize: 180 },
    {
      id: 'queue',
      header: 'Queue',
      accessorFn: ({ queue }) => queue,
      filterFn: checkboxFilter,
      meta: { filterType: FilterType.SEARCHABLE_CHECKBOX },
    },
    {
      id: 'channels',
      header: 'Channels',
      accessorFn: ({ channels }) => channels,
      filterFn: advancedCheckboxFilter,
      meta: { filterType: FilterType.LOGIC_CHECKBOX, filterSearchable: false },
    },
    {
      id: 'state',
      header: 'State',
      accessorFn: ({ state }) => state,
      filterFn: checkboxFilter,
      meta: { filterType: FilterType.RADIO },
    },
  ]
  const figures: TableColumn<Ticket>[] = [
    {
      id: 'messages',
      header: 'Messages',
      accessorFn: ({ messages }) => messages,
      cell: ({ messages }) =>
        getCellElement(() => messages, {
          warning: { visible: messages % 7 === 3, message: 'Not answered yet' },
        }),
      filterFn: numberFilter,
      meta: { filterType: FilterType.NUMBER },
    },
    {
      id: 'waited',
      header: 'Waiting',
      accessorFn: waited,
      cell: (ticket) => formatClockTime(waited(ticket)),
      filterFn: timeFilterFn,
      meta: { filterType: FilterType.TIME, live: true, searchable: false },
    },
    {
      id: 'opened',
      header: 'Created',
      accessorFn: ({ opened }) => opened,
      cell: ({ opened }) => new Date(opened * 1000).toLocaleDateString(),
      filterFn: dateFilter,
      meta: { filterType: FilterType.DATE, range: true, searchable: false },
    },
  ]
  return [
    { id: 'who', header: 'Ticket', columns: who },
    { id: 'figures', header: 'Figures', columns: figures },
    {
      id: 'actions',
      header: 'Actions',
      cell: ({ name }) => h(IconButton, { icon: 'info', label: 'Details', onClick: () => toast.info(name) }),
      size: 80,
      enableResizing: false,
      meta: { pinned: 'right' },
    },
  ]
}
