// The header of a group of columns, with the button that explains them.
import { h, type VNodeChild } from 'vue'
import type { AgentTableGroup, QueueTableGroup } from '#ui/dashboards/columns/tableColumns.ts'
import { groupHelp } from '#ui/dashboards/columns/groupHelp.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import IconButton from '#ui/kit/buttons/IconButton.vue'
import { useModalsStore } from '#ui/state/modals.ts'

/**
 * Returns a function that the table calls to draw the header, so the title is translated at that
 * time and not when the columns are made. The store is looked up only on a click, which opens the
 * dashboard's modal for this very group.
 */
export const groupHeader = (tableGroup: AgentTableGroup | QueueTableGroup) => (): VNodeChild => [
  groupHelp[tableGroup].title(),
  h(IconButton, {
    icon: 'info',
    small: true,
    label: t('common.info'),
    'aria-description': groupHelp[tableGroup].title(),
    style: { verticalAlign: 'middle', marginLeft: 'var(--space-1)' },
    onClick: () => useModalsStore().updateDashboardModalState({ tableGroup, isOpen: true }),
  }),
]
