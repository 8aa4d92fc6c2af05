// The columns of the active conversations.
import { h, type Ref } from 'vue'
import { useAgentsStore } from '#ui/contactCentre/engine/people/agentsStore.ts'
import { useQueuesStore } from '#ui/contactCentre/engine/people/queuesStore.ts'
import ConversationMenu from '#ui/dashboards/conversations/ConversationMenu.vue'
import ConversationStateCell from '#ui/dashboards/conversations/ConversationStateCell.vue'
import TextCell from '#ui/dashboards/conversations/TextCell.vue'
import TimeCell from '#ui/dashboards/conversations/TimeCell.vue'
import {
  agentIdOf,
  channelOf,
  customerNameOf,
  customerOf,
  isInState,
  queueIdOf,
  rankOf,
  startOf,
  stateOf,
  type ActiveConversationRecord,
} from '#ui/dashboards/conversations/activeConversations.ts'
import { agentOptions, channelOptions, sortChoices } from '#ui/dashboards/conversations/conversationCells.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import type { TableColumn } from '#ui/tables/columns.ts'
import { checkboxFilter } from '#ui/tables/filters/filterFunctions.ts'
import { chosenKeys, FilterType } from '#ui/tables/filters/filterValues.ts'
import ChannelIcon from '#ui/widgets/channels/ChannelIcon.vue'
import { getTranslatedTicketState, type TicketState } from '#ui/widgets/channels/ticketStates.ts'

/**
 * Describes the columns of the table of active conversations. Each value is read from the record
 * by a small function, and the names of queue and agent are looked up in their stores by id
 * whenever a value or a cell is asked for. Several columns show one thing and filter or sort by
 * another, such as the agent's name and id. The last column has no value, only a menu that reports
 * which row it belongs to.
 */
const states: readonly TicketState[] = ['open', 'queued', 'supervised', 'solved', 'waiting', 'active']

/**
 * Reads the stores when called, so they must be available by then. `onMenu` gets the id of the row
 * whose menu opens, and '' once it closes.
 */
export function activeColumns(
  now: Readonly<Ref<number>>,
  onMenu: (rowId: string) => void,
): TableColumn<ActiveConversationRecord>[] {
  const queues = useQueuesStore()
  const agents = useAgentsStore()
  // Looked up at each call and not kept, so a queue that is loaded or renamed later appears under
  // its current name.
  const queueName = (one: ActiveConversationRecord) => queues.getQueueNameById(queueIdOf(one))
  const agentName = (one: ActiveConversationRecord) => agents.getAgentNameById(agentIdOf(one))
  const text = (value: string, placeholder?: string) => h(TextCell, { text: value, placeholder })

  return [
    {
      id: 'conversationId',
      header: t('dashboard.id'),
      accessorFn: ({ id }) => id,
      cell: ({ id }) => text(id),
      enableSorting: false,
      minSize: 105,
      meta: { filterTitle: t('filters.headers.conversations.filter-conversation-ids') },
    },
    {
      id: 'channel',
      header: t('dashboard.channel'),
      accessorFn: channelOf,
      cell: (one) => h(ChannelIcon, { channel: channelOf(one) }),
      enableSorting: false,
      enableResizing: false,
      size: 106,
      filterFn: checkboxFilter,
      meta: {
        searchable: false,
        filterType: FilterType.SEARCHABLE_CHECKBOX,
        filterTitle: t('filters.headers.common.filter-channels'),
        uniqueValues: channelOptions,
      },
    },
    {
      id: 'queues',
      header: t('call.queue'),
      accessorFn: queueName,
      // The placeholder is only drawn. The value that is sorted and filtered stays what the store
      // gave, so the words for "no queue" never become a choice.
      cell: (one) => text(queueName(one), t('dashboard.no-queue')),
      filterFn: checkboxFilter,
      meta: {
        live: true,
        filterType: FilterType.SEARCHABLE_CHECKBOX,
        filterTitle: t('filters.headers.common.filter-names'),
        // The choices go by name, since other dashboards know a queue by its name.
        uniqueValues: () => sortChoices(queues.queuesList.map(({ name }) => ({ id: name, value: name }))),
      },
    },
    {
      id: 'agent',
      header: t('editions.agent'),
      accessorFn: agentName,
      cell: (one) => text(agentName(one), t('cc.unassigned')),
      // Compares ids, because two agents may have the same name. The queues above do the opposite
      // and go by name.
      filterFn: ({ original }, _column, chosen) => chosenKeys(chosen).includes(agentIdOf(original)),
      meta: {
        live: true,
        filterType: FilterType.SEARCHABLE_CHECKBOX,
        filterTitle: t('filters.headers.conversations.filter-agents'),
        uniqueValues: agentOptions,
      },
    },
    {
      id: 'customer',
      header: t('dashboard.customer-id'),
      accessorFn: customerOf,
      // Made without the `text` helper, which can't pass on `isContact`.
      cell: (one) => h(TextCell, { text: customerOf(one), isContact: true }),
      // A number that is cut tells nothing.
      minSize: 145,
      meta: { filterTitle: t('filters.headers.conversations.filter-customer-ids') },
    },
    {
      id: 'customerName',
      header: t('dashboard.customer-name'),
      accessorFn: customerNameOf,
      cell: (one) => text(customerNameOf(one)),
      meta: { live: true, filterTitle: t('filters.headers.conversations.filter-customer-names') },
    },
    {
      id: 'subject',
      header: t('dashboard.subject'),
      // A conversation without a ticket or subject gets '', so the column always holds a text to
      // sort and search.
      accessorFn: ({ ticket }) => ticket?.subject ?? '',
      cell: ({ ticket }) => text(ticket?.subject ?? ''),
      meta: { live: true, filterTitle: t('filters.headers.conversations.filter-subjects') },
    },
    {
      id: 'dateTime',
      header: t('dashboard.date-time'),
      accessorFn: startOf,
      // The value stays in plain seconds, which sort correctly; only the cell turns them into a
      // date.
      cell: (one) => h(TimeCell, { seconds: startOf(one) }),
      minSize: 160,
      enableColumnFilter: false,
      meta: { searchable: false },
    },
    {
      id: 'state',
      header: t('dashboard.state'),
      // A translated text, whose alphabetical order would change with the language. That is why
      // this column brings its own filter and sort.
      accessorFn: (one) => getTranslatedTicketState(stateOf(one)),
      cell: (conversation) => h(ConversationStateCell, { conversation, now: () => now.value }),
      // One matching state is enough. The record is tested against each chosen state, not the text
      // against a text.
      filterFn: ({ original }, _column, chosen) =>
        chosenKeys(chosen).some((state) => isInState(original, state)),
      // Orders by the rank of the state, which is the same in every language.
      sortingFn: (a, b) => rankOf(a.original) - rankOf(b.original),
      minSize: 168,
      meta: {
        live: true,
        filterType: FilterType.SEARCHABLE_CHECKBOX,
        filterSearchable: false,
        filterTitle: t('filters.headers.live-calls.filter-state'),
        // Keeps the order of `states`, whereas the queues' choices are sorted.
        uniqueValues: () => states.map((id) => ({ id, value: getTranslatedTicketState(id) })),
      },
    },
    {
      id: 'actions',
      header: t('dashboard.actions'),
      // Passing '' on closing clears the open row, so an empty string must not be the id of a real
      // one.
      cell: (conversation, rowId) =>
        h(ConversationMenu, { conversation, onOpen: () => onMenu(rowId), onClose: () => onMenu('') }),
      size: 80,
      minSize: 80,
      enableResizing: false,
      meta: { pinned: 'right' },
    },
  ]
}
