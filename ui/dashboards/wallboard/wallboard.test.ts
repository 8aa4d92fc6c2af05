// @vitest-environment happy-dom
// What the wallboard makes of the PBX's figures, and what it remembers of its user's choice.
import '#ui/testing/store.ts'
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import { durationParts, sharesOf } from '#ui/dashboards/wallboard/share.ts'
import Wallboard from '#ui/dashboards/wallboard/Wallboard.vue'
import { stepsAtEnd } from '#ui/foundation/endings.ts'
import { useDashboardStore } from '#ui/state/dashboard.ts'
import { dashboardFacts } from '#ui/state/dashboardFacts.ts'
import { CCLiteStorageService } from '#ui/state/dashboardRecords.ts'
import { pinia } from '#ui/state/pinia.ts'
import { session } from '#ui/state/session/session.ts'
import { mount } from '#ui/testing/mount.ts'

test.each([
  [0, 0, 0, 0],
  [1, 199, 1, 99],
  [199, 1, 99, 1],
  [23, 17, 58, 42],
  [0, 5, 0, 100],
])('%i answered and %i abandoned are %i and %i percent', (answered, abandoned, ...percent) => {
  expect(Object.values(sharesOf(answered, abandoned))).toEqual(percent)
})

test.each([
  [0, '0s'],
  [59.4, '59s'],
  [59.5, '1min'],
  [125, '2min 5s'],
  [3600, '60min'],
  [undefined, 'undefined'],
])('an average of %s s reads %s', (average, text) => {
  const parts = durationParts(average).map(({ value, unit = '' }) => `${value}${unit}`)
  expect(parts.join(' ')).toBe(text)
})

test('a choice is kept for its user, also when a sign-out resets it', async () => {
  session.currentUserId = 'nora'
  const sales = { ext: '602', name: 'Sales' }
  dashboardFacts.ergs = () => [sales]
  const dashboard = useDashboardStore(pinia)
  dashboard.loadDashboardStateFromStorage('nora')
  const { root } = mount(Wallboard, { mode: 'erg' })
  dashboard.selectedErg = sales
  await nextTick()
  expect(root.querySelector('h1')?.textContent).toBe('Sales')
  for (const step of stepsAtEnd('user')) step()
  await nextTick()
  expect(root.querySelector('h1')?.textContent).toBe('All ring groups')
  expect(CCLiteStorageService.getDashboardState('nora')?.selectedErg).toEqual(sales)
})
