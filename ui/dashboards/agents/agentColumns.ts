// The columns of the agents' table. All values follow the service, so a sort or filter by any of them does, too.
import { h, type Ref } from 'vue'
import type { ActiveConversations, Agent } from '#ui/contactCentre/engine/people/agent.ts'
import AgentStateCell from '#ui/dashboards/agents/AgentStateCell.vue'
import LoadCell from '#ui/dashboards/agents/LoadCell.vue'
import WorkloadCell from '#ui/dashboards/agents/WorkloadCell.vue'
import { getStatusIndicator, stateOptions, stateSince, stateText } from '#ui/dashboards/agents/agentState.ts'
import ChannelsCell from '#ui/dashboards/cells/ChannelsCell.vue'
import ElapsedTime from '#ui/dashboards/cells/ElapsedTime.vue'
import NamedCell from '#ui/dashboards/cells/NamedCell.vue'
import { showAverage } from '#ui/dashboards/cells/figures.ts'
import { groupHeader } from '#ui/dashboards/cells/groupHeader.ts'
import { AgentTableColumn as Column, AgentTableGroup as Group } from '#ui/dashboards/columns/tableColumns.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import type { TableColumn } from '#ui/tables/columns.ts'
import { checkboxFilter, numberFilter, timeFilterFn } from '#ui/tables/filters/filterFunctions.ts'
import { chosenKeys, FilterType } from '#ui/tables/filters/filterValues.ts'
import { getTranslatedChannel } from '#ui/widgets/channels/channelNames.ts'

/**
 * Describes the agents' table as four groups of columns, where each column turns an agent into a
 * plain value for sorting and filtering and into a cell for display. Shared helpers feed both
 * sides, so that what a filter matches fits what the cell shows. Some columns sort or filter by
 * the agent itself, since their value is a translated text, a rounded figure or a running time.
 * Cells that count time receive the clock as a function and work out the elapsed time themselves.
 */
interface Setting {
  /** In seconds since the epoch. */
  now: Readonly<Ref<number>>
  isActiveRow: (rowId: string) => boolean
  onInfo: (event: MouseEvent, agent: Agent) => void
}

/**
 * Gives "1042" for "Agent/1042". Without a slash indexOf is -1, so the slice starts at 0 and the
 * whole id stays.
 */
const numberOf = ({ id }: Agent) => id.slice(id.indexOf('/') + 1)

/**
 * One shared object serves all agents that lack a channel, so nobody may write to it.
 */
const none: ActiveConversations = { channel: '', count: 0, limit: 0, oldestTime: 0 }
/**
 * Never gives undefined, so callers can take the result apart at once. A channel that the agent
 * lacks counts as 0 conversations since 0.
 */
const activeIn = (agent: Agent, wanted: string) =>
  agent.dashboardInfo.activeConversations.find(({ channel }) => channel === wanted) ?? none

/**
 * Spread into the meta of columns that hold a figure, a time or a list. The name and the state set
 * `live` alone and so leave `searchable` open.
 */
const live = { live: true, searchable: false } as const
const number = { ...live, filterType: FilterType.NUMBER }

/**
 * Headers and filter titles are translated while this runs. The group headers and the choices of
 * the filters are functions, which translate when they are called.
 */
export function agentColumns({ now, isActiveRow, onInfo }: Setting): TableColumn<Agent>[] {
  // Passing `now.value` instead would make whatever renders the cell depend on each tick of the
  // clock.
  const clock = () => now.value
  // Seconds in the present state. Undefined, not 0, where no start is known, so that somebody
  // offline doesn't match a filter for short times. A start later than `now`, as when two clocks
  // differ, gives 0 and not a negative time.
  const getTimeInState = (agent: Agent) => {
    const since = stateSince(agent)
    return since > 0 ? Math.max(0, now.value - since) : undefined
  }
  // The part that both averages share; a column spreads it and adds its id, header and meta. While
  // the day's statistics are absent the figure is undefined, which the cell shows as a dash.
  const average = (figure: (agent: Agent) => number | undefined) => ({
    accessorFn: figure,
    cell: (agent: Agent) => showAverage(figure(agent)),
    filterFn: timeFilterFn,
  })
  // Makes the column of a channel that has a limit. The column's id and the service's name for the
  // channel are separate, since they differ: "liveChat" and "livechat", "emails" and "email".
  const conversations = (
    id: string,
    channel: string,
    header: string,
    filterTitle: string,
  ): TableColumn<Agent> => ({
    id,
    header,
    // Only the count is sorted and filtered; the limit and the waiting time are for the cell.
    accessorFn: (agent) => activeIn(agent, channel).count,
    cell(agent) {
      const { count, limit, oldestTime } = activeIn(agent, channel)
      return h(LoadCell, { count, limit, since: oldestTime, now: clock })
    },
    filterFn: numberFilter,
    minSize: 125,
    meta: { ...number, filterTitle },
  })

  return [
    {
      id: Group.AGENT_DETAILS,
      header: groupHeader(Group.AGENT_DETAILS),
      columns: [
        {
          id: Column.AGENT_NAME,
          header: t('contacts.name'),
          // Holds the same text as the cell, such as "Ada (1042)", so that the number can be
          // matched as well as the name, and two agents of one name stay distinct.
          accessorFn: (agent) => `${agent.name} (${numberOf(agent)})`,
          cell: (agent, rowId) =>
            h(NamedCell, {
              name: agent.name,
              addition: `(${numberOf(agent)})`,
              // A function, so that the cell asks anew whether its row is active and needs no new
              // columns for it.
              isActive: () => isActiveRow(rowId),
              onInfo: (event: MouseEvent) => onInfo(event, agent),
            }),
          minSize: 200,
          meta: { live: true, filterTitle: t('filters.headers.common.filter-names') },
        },
        {
          id: Column.CHANNELS,
          header: t('agent.channels'),
          // Pairs of id and translated name, the shape in which the filters' choices come, too.
          // Such a list has no natural order, hence no sorting.
          accessorFn: ({ channels }) => channels.map((id) => ({ id, value: getTranslatedChannel(id) })),
          cell: ({ channels }) => h(ChannelsCell, { channels }),
          minSize: 125,
          enableSorting: false,
          filterFn: checkboxFilter,
          meta: {
            ...live,
            filterType: FilterType.SEARCHABLE_CHECKBOX,
            filterTitle: t('filters.headers.common.filter-channels'),
          },
        },
      ],
    },
    {
      id: Group.AGENT_STATE,
      header: groupHeader(Group.AGENT_STATE),
      columns: [
        {
          id: Column.AGENT_STATE,
          header: t('agent.state'),
          accessorFn: stateText,
          cell: (agent) => h(AgentStateCell, { agent }),
          // Compares marks and not the shown text, which may be "Paused (Lunch)" while the choice
          // is 'paused'. Both paused states have that one mark.
          filterFn: ({ original }, _column, chosen) =>
            chosenKeys(chosen).includes(getStatusIndicator(original.status.state)),
          minSize: 130,
          meta: {
            live: true,
            filterType: FilterType.SEARCHABLE_CHECKBOX,
            filterSearchable: false,
            filterTitle: t('filters.headers.agents.filter-states'),
            uniqueValues: stateOptions,
          },
        },
        {
          id: Column.LOGIN_TIME,
          header: t('agent.login-time'),
          accessorFn: getTimeInState,
          // Hands over the start instead of the elapsed seconds, so that ElapsedTime can go on
          // counting. Somebody offline has start 0 and an empty cell.
          cell(agent) {
            const since = stateSince(agent)
            return since > 0 ? h(ElapsedTime, { since, now: clock }) : ''
          },
          filterFn: timeFilterFn,
          // Compares the starts, which stay put while the durations grow. Ascending, 0 for offline
          // comes first, then whoever has been longest in a state: with starts 0, 100 and 200 at
          // time 300, that is none, 200 s and 100 s.
          sortingFn: (a, b) => stateSince(a.original) - stateSince(b.original),
          meta: {
            ...live,
            filterType: FilterType.TIME,
            filterTitle: t('filters.headers.agents.filter-time-in-state'),
          },
        },
      ],
    },
    {
      id: Group.DAILY_STATS,
      header: groupHeader(Group.DAILY_STATS),
      columns: [
        {
          id: Column.TOTAL_CONVERSATIONS,
          header: t('agent.total-in-out'),
          accessorFn: ({ dailyStats }) => dailyStats?.total,
          cell({ dailyStats }) {
            // A dash says that the day isn't known. A known day without conversations reads "0
            // (0/0)", and one with 3 in and 2 out "5 (3/2)".
            if (!dailyStats) return '–'
            const { total, totalInboundConversations, totalOutboundConversations } = dailyStats
            return `${total} (${totalInboundConversations}/${totalOutboundConversations})`
          },
          filterFn: numberFilter,
          meta: { ...number, filterTitle: t('filters.headers.agents.filter-total-conversations') },
        },
        {
          id: Column.INBOUND_SOA,
          header: t('agent.soa'),
          ...average(({ dailyStats }) => dailyStats?.inboundAvgSpeedOfAnswer),
          meta: {
            ...live,
            filterType: FilterType.TIME,
            filterTitle: t('filters.headers.agents.filter-speed-of-answer'),
          },
        },
        {
          id: Column.HANDLING_TIME,
          header: t('agent.ht'),
          ...average(({ dailyStats }) => dailyStats?.avgHandlingTime),
          meta: {
            ...live,
            filterType: FilterType.TIME,
            filterTitle: t('filters.headers.agents.filter-handling-time'),
          },
        },
      ],
    },
    {
      id: Group.ACTIVE_CONVERSATIONS,
      header: groupHeader(Group.ACTIVE_CONVERSATIONS),
      columns: [
        {
          id: Column.AGENT_CALLS,
          header: t('agent.calls'),
          accessorFn: (agent) => activeIn(agent, 'voice').count,
          // Unlike the other channels, calls are shown without their limit.
          cell(agent) {
            const { count, oldestTime } = activeIn(agent, 'voice')
            return h(LoadCell, { count, since: oldestTime, now: clock })
          },
          // Reduces the count to two choices: 0 is 'available', anything above is 'busy'. The
          // agent's state plays no part here. The two words must equal the ids in `uniqueValues`
          // below.
          filterFn: (row, column, chosen) =>
            chosenKeys(chosen).includes(Number(row.getValue(column)) > 0 ? 'busy' : 'available'),
          meta: {
            ...live,
            filterType: FilterType.SEARCHABLE_CHECKBOX,
            filterSearchable: false,
            filterTitle: t('filters.headers.agents.filter-calls'),
            uniqueValues: () => [
              { id: 'busy', value: t('presence.busy') },
              { id: 'available', value: t('presence.available') },
            ],
          },
        },
        conversations(
          Column.LIVECHAT,
          'livechat',
          t('agent.livechat'),
          t('filters.headers.agents.filter-live-chat'),
        ),
        conversations(
          Column.MESSAGING,
          'messaging',
          t('navigation.messaging'),
          t('filters.headers.agents.filter-messaging'),
        ),
        conversations(
          Column.EMAILS,
          'email',
          t('navigation.email'),
          t('filters.headers.agents.filter-emails'),
        ),
        {
          id: Column.WORKLOAD,
          header: t('agent.workload'),
          accessorFn: ({ workload }) => workload,
          cell: (agent) => h(WorkloadCell, { agent }),
          filterFn: numberFilter,
          // Sorts by the exact share, since the value is a rounded percentage: 3 of 8 is filtered
          // as 38 but sorts as 0.375, before 19 of 50 with 0.38.
          sortingFn: (a, b) => shareOf(a.original) - shareOf(b.original),
          minSize: 140,
          meta: { ...number, filterTitle: t('filters.headers.agents.filter-workload'), pinned: 'right' },
        },
      ],
    },
  ]
}

/**
 * A limit of 0 would give NaN or Infinity, by which a sort can't compare, so it counts as no load.
 * Being a const below its user, this may only be called once the module has loaded, as the sort
 * does.
 */
const shareOf = ({ dashboardInfo: { capacity } }: Agent) =>
  capacity.limit > 0 ? capacity.current / capacity.limit : 0
