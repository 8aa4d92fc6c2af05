// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { h, nextTick, ref } from 'vue'
import MemberInfoModal from '#ui/dashboards/members/MemberInfoModal.vue'
import { MemberEndpointStatus } from '#ui/dashboards/metrics.wire.ts'
import { useDashboardStore, type ErgMember } from '#ui/state/dashboard.ts'
import { dashboardFacts } from '#ui/state/dashboardFacts.ts'
import { pinia } from '#ui/state/pinia.ts'
import { mount } from '#ui/testing/mount.ts'

const START = 1_790_000_000

const nora = (phoneStatus: MemberEndpointStatus, inStatusSince: number): ErgMember => ({
  name: 'Nora Lindqvist',
  number: '101',
  phoneStatus,
  inStatusSince,
  enhancedRingGroups: [
    { queue_name: 'Sales', dynamic: true, state_since: START - 3600 },
    { queue_name: 'Of another tenant', dynamic: true, state_since: START },
  ],
})

test('the dialog follows the member’s calls from second to second', async () => {
  dashboardFacts.ergs = () => [{ ext: '602', name: 'Sales' }]
  const dashboard = useDashboardStore(pinia)
  const now = ref(START)
  mount(() => h(MemberInfoModal, { now: now.value }))
  const text = async () => {
    await nextTick()
    return document.querySelector('.base-dialog .body')?.textContent
  }

  dashboard.selectedMember = nora(MemberEndpointStatus.IDLE, 0)
  expect(await text()).toMatch(/Lindqvist\s*Online\s*Assigned ring groups\s*Sales\s*Signed in \(1h\)$/)
  dashboard.members = [nora(MemberEndpointStatus.ON_CALL, START - 90)]
  expect(await text()).toContain('On a call (1m 30s)')
  now.value++
  expect(await text()).toContain('On a call (1m 31s)')
})
