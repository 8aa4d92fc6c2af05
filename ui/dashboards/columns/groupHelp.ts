// What the columns of each group mean.
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { AgentTableGroup, QueueTableGroup } from '#ui/dashboards/columns/tableColumns.ts'

/**
 * Holds the help for each group of columns in both tables: a title and pairs of message keys that
 * explain its terms. The header of a group shows the title and opens the help under the same group
 * id. Texts are kept as keys or functions, so nothing is translated while the module loads.
 */
interface GroupHelp {
  title: () => string
  /**
   * Typed as message keys, so a mistyped one doesn't compile. Whoever shows a line has to
   * translate both halves.
   */
  lines: (readonly [label: MessageKey, description: MessageKey])[]
}

/**
 * The record spans both kinds of group, so a new group without help doesn't compile. Both tables
 * share this one object, which is why their ids must differ, as "agent-daily-stats" and
 * "queue-daily-stats" do.
 */
export const groupHelp: Readonly<Record<AgentTableGroup | QueueTableGroup, GroupHelp>> = {
  [AgentTableGroup.AGENT_DETAILS]: {
    title: () => t('agent.agent-details'),
    lines: [
      ['contacts.name', 'agent.agent-name'],
      ['agent.channels', 'agent.communication-channels'],
    ],
  },
  [AgentTableGroup.AGENT_STATE]: {
    // The names of the three states use the same keys as the choices in `stateOptions`, so the
    // help and the filter speak of them in the same words.
    title: () => t('agent.agent-state'),
    lines: [
      ['agent.state', 'agent.state-description'],
      ['presence.logged-in', 'agent.logged-in-description'],
      ['agent.paused', 'agent.paused-description'],
      ['agent.logged-out', 'agent.logged-out-description'],
      ['agent.time-in-state', 'agent.time-in-state-description'],
    ],
  },
  [AgentTableGroup.DAILY_STATS]: {
    // Two columns have short headers, 'agent.soa' and 'agent.ht'; the help uses other, longer keys
    // for them.
    title: () => t('agent.daily-stats'),
    lines: [
      ['agent.total-in-out', 'agent.total-in-out-description'],
      ['agent.speed-of-answer', 'agent.speed-of-answer-description'],
      ['agent.avg-handling-time', 'agent.avg-handling-time-description'],
    ],
  },
  [AgentTableGroup.ACTIVE_CONVERSATIONS]: {
    title: () => t('agent.active-conversations'),
    lines: [
      ['agent.active-conversations-overview', 'agent.active-conversations-overview-description'],
      ['agent.messaging-overview', 'agent.messaging-overview-description'],
      ['agent.workload-overview', 'agent.workload-overview-description'],
      ['agent.active-conversations-explanation', 'agent.active-conversations-explanation-description'],
      ['agent.duration-explanation', 'agent.duration-explanation-description'],
      ['agent.max-conversations-explanation', 'agent.max-conversations-explanation-description'],
      ['agent.current-workload-explanation', 'agent.current-workload-explanation-description'],
      [
        'agent.current-workload-channel-explanation',
        'agent.current-workload-channel-explanation-description',
      ],
      ['agent.max-workload-explanation', 'agent.max-workload-explanation-description'],
      ['agent.max-workload-channel-explanation', 'agent.max-workload-channel-explanation-description'],
      ['agent.work-units-explanation', 'agent.work-units-explanation-description'],
    ],
  },
  [QueueTableGroup.QUEUE_DETAILS]: {
    // Shares its labels with the agents' details, but has descriptions of its own.
    title: () => t('cc.queue-details'),
    lines: [
      ['contacts.name', 'queue.queue-name-description'],
      ['agent.channels', 'queue.queue-channels-description'],
    ],
  },
  [QueueTableGroup.DAILY_STATS]: {
    title: () => t('queue.daily-stats.modal-title'),
    lines: [
      ['queue.daily-stats.total', 'queue.daily-stats.total-description'],
      ['queue.daily-stats.answered', 'queue.daily-stats.answered-description'],
      ['queue.daily-stats.unanswered', 'queue.daily-stats.unanswered-description'],
      ['queue.daily-stats.speed-of-answer', 'queue.daily-stats.avg-speed-of-answer-description'],
      ['queue.daily-stats.handling-time', 'queue.daily-stats.avg-handling-time-description'],
      ['queue.daily-stats.waiting-time', 'queue.daily-stats.avg-waiting-time-description'],
    ],
  },
  [QueueTableGroup.CURRENT_CONVERSATIONS]: {
    title: () => t('cc.current-conversations'),
    lines: [
      ['cc.ticket-statuses.waiting', 'queue.queue-waiting-description'],
      ['queue.active', 'queue.queue-active-description'],
    ],
  },
  [QueueTableGroup.AGENTS]: {
    // The one title that passes a count to `t`, which a bare message key couldn't carry.
    title: () => t('cc.agent', 2),
    lines: [
      ['presence.logged-in', 'queue.queue-logged-in-description'],
      ['agent.paused', 'queue.queue-paused-description'],
    ],
  },
}
