// @vitest-environment happy-dom
// How an agent's load is worked out and drawn.
import '#ui/testing/store.ts'
import { expect, test } from 'vitest'
import { h } from 'vue'
import { Agent, type ActiveConversations } from '#ui/contactCentre/engine/people/agent.ts'
import PieChart from '#ui/dashboards/performance/PieChart.vue'
import WorkloadBarChart from '#ui/dashboards/performance/WorkloadBarChart.vue'
import { capacityBreakdown } from '#ui/dashboards/performance/performanceFigures.ts'
import type { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { mount } from '#ui/testing/mount.ts'

type Entry = [channel: string, count: number, limit: number]

const breakdown = (channels: OmniChannel[], entries: Entry[], own: OmniChannel[] = []) =>
  capacityBreakdown(
    {
      channels,
      dashboardInfo: {
        capacity: { current: 0, limit: 0 },
        activeConversations: entries.map(([channel, count, limit]): ActiveConversations => ({
          channel,
          count,
          limit,
          oldestTime: 0,
        })),
      },
    },
    own.map((channel) => ({ channel, isMyTicket: true, status: 'Open', supervisor: false })),
  ).map(({ channel, current, limit, segments }) => [
    `${channel} ${current}/${limit}`,
    ...(segments ?? []).map((segment) => `${segment.channel} ${segment.current}`),
  ])

test.each<[string, OmniChannel[], Entry[], OmniChannel[], string[][]]>([
  ['calls have no bar', ['voice', 'email'], [['email', 1, 5]], [], [['email 1/5']]],
  [
    'one limit for all messaging channels',
    ['sms', 'whatsapp'],
    [['messaging', 3, 5]],
    ['sms', 'whatsapp', 'whatsapp', 'facebook'],
    [['messaging 3/5', 'sms 1', 'whatsapp 2']],
  ],
  [
    'a channel with a limit of its own',
    ['sms', 'facebook', 'livechat'],
    [
      ['sms', 2, 4],
      ['messaging', 0, 5],
    ],
    ['facebook'],
    [['messaging 3/4', 'sms 2', 'facebook 1'], ['livechat 0/0']],
  ],
])('%s', (_, channels, entries, own, bars) => {
  expect(breakdown(channels, entries, own)).toEqual(bars)
})

test('a workload is rounded once, and nothing of nothing is none', () => {
  const percents = [
    [3, 8],
    [23, 40],
    [6, 4],
    [2, 0],
  ].map(([current = 0, limit = 0]) => {
    const dashboard_info = { active_conversations: [], capacity: { current, limit } }
    return new Agent({ id: 'Agent/1', name: 'Ada', dashboard_info }).workload
  })
  expect(percents).toEqual([38, 58, 150, 0])
})

const slices = (...values: number[]) =>
  values.map((value, at) => ({ name: `Queue ${at}`, value, color: '#2f6fb3' }))

test('a donut’s slices begin at the top, and one alone goes all round', () => {
  const draw = (...values: number[]) =>
    [
      ...mount(() =>
        h(PieChart, { id: 'test', data: slices(...values), strokeWidth: 20 }),
      ).root.querySelectorAll('path'),
    ].map((path) => [
      path.getAttribute('aria-label'),
      path.getAttribute('d')?.replaceAll(/[\d.-]+/g, (number) => String(Math.round(Number(number)) + 0)),
    ])
  expect(draw(5)).toEqual([['Queue 0: 5 (100%)', 'M50 10A40 40 0 0 1 50 90A40 40 0 0 1 50 10']])
  expect(draw(1, 0, 3)).toEqual([
    ['Queue 0: 1 (25%)', 'M50 10A40 40 0 0 1 78 22A40 40 0 0 1 90 50'],
    ['Queue 2: 3 (75%)', 'M90 50A40 40 0 0 1 22 78A40 40 0 0 1 50 10'],
  ])
  expect(draw(0, 0)).toEqual([])
})

test.each([
  [0, 0, ['0', '3', '7', '10'], null],
  [6, 4, ['0', '2', '4', '6'], '100%'],
  [1, 1, ['0', '1'], '100%'],
  [1, 5, ['0', '2', '3', '5'], '20%'],
])('%i of %i conversations on a scale of whole numbers', (current, limit, ticks, width) => {
  const { root } = mount(() =>
    h(WorkloadBarChart, { data: [{ channel: 'email', label: 'E-mail', current, limit }] }),
  )
  expect([...root.querySelectorAll('.scale b')].map(({ textContent }) => textContent)).toEqual(ticks)
  expect(root.querySelector<HTMLElement>('.fill')?.style.width ?? null).toBe(width)
})
