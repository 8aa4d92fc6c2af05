// The columns of the queues' table. All values follow the service, so a sort by any of them does, too.
import { h } from 'vue'
import type { ContactCenterQueue } from '#ui/contactCentre/engine/people/queue.ts'
import ChannelsCell from '#ui/dashboards/cells/ChannelsCell.vue'
import NamedCell from '#ui/dashboards/cells/NamedCell.vue'
import { showAverage, showCount } from '#ui/dashboards/cells/figures.ts'
import { groupHeader } from '#ui/dashboards/cells/groupHeader.ts'
import { QueueTableColumn as Column, QueueTableGroup as Group } from '#ui/dashboards/columns/tableColumns.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import type { TableColumn } from '#ui/tables/columns.ts'

type Queue = ContactCenterQueue
type Figure = (queue: Queue) => number | undefined

const plain = { enableColumnFilter: false, meta: { live: true, searchable: false } } as const

const figure = (
  id: string,
  header: string,
  accessorFn: Figure,
  show: (value: number | undefined) => string = showCount,
): TableColumn<Queue> => ({
  ...plain,
  id,
  header,
  accessorFn,
  cell: (queue) => show(accessorFn(queue)),
})

export function queueColumns(
  isActiveRow: (rowId: string) => boolean,
  onInfo: (event: MouseEvent, queue: Queue) => void,
): TableColumn<Queue>[] {
  return [
    {
      id: Group.QUEUE_DETAILS,
      header: groupHeader(Group.QUEUE_DETAILS),
      columns: [
        {
          id: Column.QUEUE_NAME,
          header: t('contacts.name'),
          accessorFn: ({ name }) => name,
          cell: (queue, rowId) =>
            h(NamedCell, {
              name: queue.name,
              isActive: () => isActiveRow(rowId),
              onInfo: (event: MouseEvent) => onInfo(event, queue),
            }),
          enableColumnFilter: false,
          minSize: 200,
          meta: { live: true },
        },
        {
          ...plain,
          id: Column.CHANNELS,
          header: t('agent.channels'),
          cell: ({ channels }) => h(ChannelsCell, { channels }),
          minSize: 125,
        },
      ],
    },
    {
      id: Group.DAILY_STATS,
      header: groupHeader(Group.DAILY_STATS),
      columns: [
        figure(Column.DAILY_TOTAL, t('queue.daily-stats.total'), ({ dailyStats }) => dailyStats?.total),
        figure(
          Column.DAILY_ANSWERED,
          t('queue.daily-stats.answered'),
          ({ dailyStats }) => dailyStats?.answered,
        ),
        figure(
          Column.DAILY_UNANSWERED,
          t('queue.daily-stats.unanswered'),
          ({ dailyStats }) => dailyStats?.unanswered,
        ),
        figure(
          Column.DAILY_AVG_SPEED_OF_ANSWER,
          t('queue.daily-stats.speed-of-answer'),
          ({ dailyStats }) => dailyStats?.avgSpeedOfAnswer,
          showAverage,
        ),
        figure(
          Column.DAILY_AVG_WAIT_TIME,
          t('queue.daily-stats.waiting-time'),
          ({ dailyStats }) => dailyStats?.avgWaitTime,
          showAverage,
        ),
        figure(
          Column.DAILY_AVG_HANDLING_TIME,
          t('queue.daily-stats.handling-time'),
          ({ dailyStats }) => dailyStats?.avgHandlingTime,
          showAverage,
        ),
      ],
    },
    {
      id: Group.CURRENT_CONVERSATIONS,
      header: groupHeader(Group.CURRENT_CONVERSATIONS),
      columns: [
        figure(Column.WAITING, t('cc.ticket-statuses.waiting'), ({ dashboardInfo }) => dashboardInfo.waiting),
        figure(Column.ACTIVE, t('queue.active'), ({ dashboardInfo }) => dashboardInfo.assigned),
      ],
    },
    {
      id: Group.AGENTS,
      header: groupHeader(Group.AGENTS),
      columns: [
        figure(Column.LOGGED_IN, t('presence.logged-in'), ({ dashboardInfo }) => dashboardInfo.loggedIn),
        figure(Column.PAUSED, t('agent.paused'), ({ dashboardInfo }) => dashboardInfo.paused),
      ],
    },
  ]
}
