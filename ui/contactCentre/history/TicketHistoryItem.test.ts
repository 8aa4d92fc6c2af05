// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { nextTick } from 'vue'
import TicketHistoryItem from '#ui/contactCentre/history/TicketHistoryItem.vue'
import type { HistoryTicket } from '#ui/contactCentre/records/historyTicket.ts'
import { mount } from '#ui/testing/mount.ts'

test("a history that is left open overnight calls the last day's conversation yesterday's", async () => {
  vi.useFakeTimers({ now: new Date(2031, 2, 5, 18) })
  onTestFinished(() => void vi.useRealTimers())
  const creationTime = new Date(2031, 2, 5, 17).getTime() / 1000
  const ticket = {
    ticketId: '7',
    channel: 'email',
    description: '',
    queueName: 'Sales',
    creationTime,
  } as HistoryTicket
  mount(TicketHistoryItem, { ticket })
  const day = () => document.querySelector('time')?.textContent
  const before = day()
  vi.setSystemTime(new Date(2031, 2, 6, 8))
  vi.advanceTimersByTime(60_000)
  await nextTick()
  expect([before, day()]).toEqual(['Today', 'Yesterday'])
})
