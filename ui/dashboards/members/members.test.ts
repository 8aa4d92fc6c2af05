// How long members of ring groups have been in a state, and what a table of them finds.
import '#ui/testing/page.ts'
import { expect, test } from 'vitest'
import { memberColumns, type MemberRow } from '#ui/dashboards/members/columns.ts'
import { formatStateDuration } from '#ui/dashboards/members/stateDuration.ts'
import { MemberEndpointStatus } from '#ui/dashboards/metrics.wire.ts'
import { dashboardFacts } from '#ui/state/dashboardFacts.ts'

const NOW = 1_800_000_000

test.each([
  [45, '45s', '45s'],
  [303, '5m', '5m 3s'],
  [300, '5m', '5m'],
  [3720, '1h 2m', '1h 2m'],
  [90_060, '1d 1h', '1d 1h'],
  [400 * 86_400, '1y 1mo', '1y 1mo'],
  [-1, '', ''],
  [NOW, '', ''],
])('%i s read "%s", with seconds "%s"', (seconds, text, exact) => {
  expect([false, true].map((showSeconds) => formatStateDuration(NOW - seconds, NOW, showSeconds))).toEqual([
    text,
    exact,
  ])
})

test('a state is shown only where groups have a login, and a ringing phone is found by its word', () => {
  const columnsOf = (login_required: boolean) => {
    dashboardFacts.ergs = () => [{ ext: '602', name: 'Sales', login_required }]
    return memberColumns(
      () => NOW,
      () => undefined,
    )
  }
  expect(columnsOf(false).map(({ id }) => id)).not.toContain('state')
  const phone = columnsOf(true).find(({ id }) => id === 'phoneStatus')
  const member = { phoneStatus: MemberEndpointStatus.RINGING } as MemberRow
  expect(phone?.meta?.searchFn?.(phone.accessorFn?.(member), 'ring')).toBe(true)
  expect(phone?.meta?.uniqueValues).toHaveLength(3)
})
