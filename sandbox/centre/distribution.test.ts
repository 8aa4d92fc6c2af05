import { expect, onTestFinished, test, vi } from 'vitest'
import { Pbx } from '#sandbox/pbx.ts'
import { giveOut } from './distribution.ts'
import { receive } from './reception.ts'

test('a live chat goes to whoever has the fewest, and after two minutes without an answer to somebody else', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { centre, exchange } = new Pbx([], () => undefined)
  onTestFinished(() => exchange.close())
  const [agnieszka, samuel, oluwaseun] = centre.agents.all
  const write = (name: string) =>
    receive(centre, { channel: 'livechat', customer: { id: name, name } }, { message: 'Hello' })
  giveOut(centre)
  const first = write('Ann')
  vi.advanceTimersByTime(5000)
  expect(first.assignee).toBe('')

  for (const agent of [agnieszka!, samuel!, oluwaseun!]) centre.agents.login(agent)
  centre.agents.pause(oluwaseun!)
  vi.advanceTimersByTime(5000)
  const second = write('Bob')
  vi.advanceTimersByTime(5000)
  expect([first.assignee, second.assignee]).toEqual([agnieszka!.id, samuel!.id])

  vi.advanceTimersByTime(125_000)
  expect([first.assignee, second.assignee]).toEqual([samuel!.id, agnieszka!.id])
})
