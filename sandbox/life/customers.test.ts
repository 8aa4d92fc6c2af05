import { expect, onTestFinished, test, vi } from 'vitest'
import type { OmniEvent } from '#ui/contactCentre/omni.wire.ts'
import type { OmniLink } from '#sandbox/centre/centre.ts'
import { countConversations } from '#sandbox/centre/overview.ts'
import { Pbx } from '#sandbox/pbx.ts'
import { customerLife } from './customers.ts'

test('while somebody watches, customers come on five channels, get answers and leave, and all sums hold', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { centre, exchange, company } = new Pbx([customerLife], () => undefined)
  onTestFinished(() => exchange.close())
  centre.archive.startWith([])
  await vi.advanceTimersByTimeAsync(60_000)
  expect(centre.agents.all.filter((agent) => centre.agents.shiftOf(agent))).toEqual([])

  const heard: OmniEvent[] = []
  const agent = centre.agents.all[1]!
  const person = company.people.find((one) => one === agent.person)!
  centre.links.add({
    person,
    agent,
    isSupervisor: true,
    send: (frame) => void heard.push(frame as OmniEvent),
  } as OmniLink)
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  const ended = new Set(centre.archive.all.map(({ channel }) => channel))
  expect([...ended].filter((channel) => channel !== 'voice').sort()).toEqual([
    'email',
    'facebook',
    'livechat',
    'sms',
    'whatsapp',
  ])
  for (const queue of centre.queues.filter(({ channels }) => !channels.includes('voice'))) {
    const told = heard.findLast(
      ({ event, payload }) => event === 'queue_conversations' && payload.queue_id === queue.id,
    )
    expect(told?.payload).toEqual({ queue_id: queue.id, ...countConversations(centre, queue) })
  }
})
