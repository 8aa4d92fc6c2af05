// The columns of the closed conversations. The service filters and orders them.
import { h } from 'vue'
import { useAgentsStore } from '#ui/contactCentre/engine/people/agentsStore.ts'
import type { ContactCenterQueue } from '#ui/contactCentre/engine/people/queue.ts'
import { useQueuesStore } from '#ui/contactCentre/engine/people/queuesStore.ts'
import type { ClosedConversation } from '#ui/contactCentre/omni.wire.ts'
import ChannelCell from '#ui/dashboards/conversations/ChannelCell.vue'
import ClosedConversationButton from '#ui/dashboards/conversations/ClosedConversationButton.vue'
import TextCell from '#ui/dashboards/conversations/TextCell.vue'
import TimeCell from '#ui/dashboards/conversations/TimeCell.vue'
import { agentOptions, channelOptions, sortChoices } from '#ui/dashboards/conversations/conversationCells.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { store } from '#ui/state/store.ts'
import type { TableColumn } from '#ui/tables/columns.ts'
import { FilterType, NumberFilters } from '#ui/tables/filters/filterValues.ts'

const supervisorOnlyColumns = ['agentRate', 'hasFeedback']
/** Whether this user has a column. An address, or a former choice, may name one that they don't have. */
export const hasClosedColumn = (id: string): boolean =>
  store.getters.isSupervisorEdition || !supervisorOnlyColumns.includes(id)

export function closedColumns(agentQueues: () => ContactCenterQueue[]): TableColumn<ClosedConversation>[] {
  const agents = useAgentsStore()
  const queues = useQueuesStore()
  const text = (value: string, placeholder: string) => h(TextCell, { text: value, placeholder })

  const columns: TableColumn<ClosedConversation>[] = [
    {
      id: 'queues',
      header: t('call.queue'),
      accessorFn: ({ queue }) => queue,
      cell: ({ queue }) => text(queues.getQueueNameById(queue), t('dashboard.no-queue')),
      meta: {
        filterType: FilterType.SEARCHABLE_CHECKBOX,
        filterTitle: t('filters.headers.common.filter-names'),
        uniqueValues: () => sortChoices(agentQueues().map(({ id, name }) => ({ id, value: name }))),
      },
    },
    {
      id: 'conversationId',
      header: t('dashboard.id'),
      accessorFn: ({ conversationId }) => conversationId,
      minSize: 105,
      meta: {
        filterTitle: t('filters.headers.conversations.filter-conversation-ids'),
        filterPlaceholderText: t('common.search'),
      },
    },
    {
      id: 'channel',
      header: t('dashboard.channel'),
      accessorFn: ({ channel }) => channel,
      cell: ({ channel }) => h(ChannelCell, { channel }),
      minSize: 120,
      meta: {
        filterType: FilterType.SEARCHABLE_CHECKBOX,
        filterTitle: t('filters.headers.common.filter-channels'),
        uniqueValues: channelOptions,
      },
    },
    {
      id: 'agent',
      header: t('editions.agent'),
      accessorFn: ({ agent }) => agent,
      cell: ({ agent }) => text(agents.getAgentNameById(agent), t('dashboard.no-agent')),
      minSize: 105,
      meta: {
        filterType: FilterType.SEARCHABLE_CHECKBOX,
        filterTitle: t('filters.headers.conversations.filter-agents'),
        uniqueValues: agentOptions,
      },
    },
    {
      id: 'customer',
      header: t('dashboard.customer-id'),
      accessorFn: ({ customer }) => customer,
      cell: ({ customer }) => h(TextCell, { text: customer, isContact: true }),
      // A number that is cut tells nothing.
      minSize: 145,
      meta: {
        filterTitle: t('filters.headers.conversations.filter-customer-ids'),
        filterPlaceholderText: t('dashboard.search-customer-id'),
      },
    },
    {
      id: 'customerName',
      header: t('dashboard.customer-name'),
      accessorFn: ({ customerName }) => customerName,
      cell: ({ customerName }) => text(customerName, t('dashboard.no-customer-name')),
      minSize: 105,
      meta: {
        filterTitle: t('filters.headers.conversations.filter-customer-names'),
        filterPlaceholderText: t('dashboard.search-customer-name'),
      },
    },
    {
      id: 'dateTime',
      header: t('dashboard.date-time'),
      accessorFn: ({ dateTime }) => dateTime,
      cell: ({ dateTime }) => h(TimeCell, { seconds: dateTime }),
      minSize: 160,
      meta: {
        filterType: FilterType.DATE,
        range: true,
        filterTitle: t('filters.headers.conversations.filter-date-time'),
      },
    },
    {
      id: 'subject',
      header: t('dashboard.subject'),
      accessorFn: ({ subject }) => subject,
      cell: ({ subject }) => text(subject, t('dashboard.no-subject')),
      minSize: 120,
      meta: {
        filterTitle: t('filters.headers.conversations.filter-subjects'),
        filterPlaceholderText: t('dashboard.search-subject'),
      },
    },
    {
      id: 'agentRate',
      header: t('dashboard.agent-rate'),
      accessorFn: ({ agentRate }) => agentRate,
      cell: ({ agentRate }) => text(agentRate ? String(agentRate) : '', t('dashboard.no-agent-rate')),
      meta: {
        filterType: FilterType.NUMBER,
        filterTitle: t('filters.headers.conversations.filter-agent-rate'),
        numberFilterTypes: [NumberFilters.EQUAL, NumberFilters.GREATER_THAN, NumberFilters.LESS_THAN],
      },
    },
    {
      id: 'hasFeedback',
      header: t('dashboard.feedback'),
      cell: ({ hasFeedback }) => text(hasFeedback ? t('common.yes') : '', t('dashboard.no-feedback')),
      minSize: 130,
    },
    {
      id: 'actions',
      header: t('dashboard.actions'),
      cell: (conversation) => h(ClosedConversationButton, { conversation }),
      size: 80,
      minSize: 80,
      enableResizing: false,
      meta: { pinned: 'right' },
    },
  ]
  return columns
    .filter(({ id }) => hasClosedColumn(id))
    .map((column) => ({ ...column, enableSorting: false }))
}
