// @vitest-environment happy-dom
// Which calls open the pop-up, and with what in its address.
import { record } from '#ui/calls/engine/testing/phonePage.ts'
import { expect, test, vi } from 'vitest'
import { CallPopup } from '#ui/calls/engine/popup/callPopup.ts'
import type { CallEvent, CallRecord, ParkedCallRecord } from '#ui/session/calls.wire.ts'
import { CvproxyManager } from '#ui/session/cvproxyManager.ts'
import type { CallPopupRecord } from '#ui/state/preferences/callPopup.ts'
import { commit, dispatch } from '#ui/state/store.ts'

const own = 'https://crm.test/'
const trigger = {
  url: own,
  popupType: 0,
  ergEnabled: false,
  enabledForInbound: true,
  enabledForOutbound: false,
} as const
const through = (queue: string) => ({ agent: { id: '', queue, q_caller_uid: '', survey_enabled: false } })
const event = (name: CallEvent['event'], fields: Partial<CallRecord>): CallEvent => ({
  type: 'event',
  event: name,
  ...record('a', { connectedNum: '0049', ...fields }),
})

test.each<[string, Partial<CallRecord>, Partial<CallPopupRecord>, string?]>([
  ['a stranger', {}, {}, own],
  ['a caller without a number', { connectedNum: '' }, {}, own],
  ['a call that goes out', { incoming: 0 }, {}],
  ['a colleague', { connectedNum: '102' }, {}],
  ['a feature code', { connectedNum: '*123' }, {}],
  ['a queue as the other party', { connectedNum: '501' }, {}],
  ['a call taken from its parking slot', { connectedNum: '701' }, {}],
  ['a conference', { connectedName: 'Conference' }, {}],
  ['a script as the address', {}, { url: ' JavaScript:alert(1)' }],
  ['a queue, without its switch', through('Support'), {}, own],
  ['a queue', through('Support'), { ergEnabled: true, enabledForInbound: false }, 'https://queue.test/501'],
  ['a queue that is not listed', through('Gone'), { ergEnabled: true }, own],
  ['a queue whose address is a script', through('Evil'), { ergEnabled: true }],
])('%s', (_, fields, settings, address) => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  commit('SET_QUEUES', [
    { number: '501', name: 'Support', queue_url: 'https://queue.test/%queue_number%' },
    { number: '502', name: 'Evil', queue_url: 'javascript:alert(1)' },
  ])
  commit('callmanager/LOAD_PARKED_CALLS', [{ uid: 'p', slot: 701 } as ParkedCallRecord])
  void dispatch('preferences/setCallStarted', { ...trigger, ...settings })
  const popup = new CallPopup()
  // Some PBXs report it twice.
  for (const report of [event('event_call_started', fields), event('event_call_started', fields)])
    popup.open(report)
  expect(open.mock.calls).toEqual(address ? [[address, '_blank', 'noopener']] : [])
})

test('macros are filled and encoded, and the rest of the address stays', () => {
  const request = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new Error('Offline'))
  const url = `${own}a%20b%20?n=%callerid_name%&d=%did%&s=%duration%&id=%callid%&%direction%`
  void dispatch('preferences/setCallFinished', { ...trigger, url, popupType: 2 })
  const take = (report: CallEvent) => CvproxyManager.handleResponse(JSON.stringify(report))
  vi.setSystemTime('2026-01-01T10:00:00.2')
  take(event('event_call_started', {}))
  // Some PBXs tell the call's id in the call records only at first.
  take(event('event_call_connected', { cdr_uid: '' }))
  vi.setSystemTime('2026-01-01T10:01:30.9')
  take(event('event_call_finished', { cdr_uid: '', connectedName: "O'Neil & %ext%" }))
  expect(request.mock.calls[0]?.[0]).toBe(
    `${own}a%20b%20?n=O%27Neil%20%26%20%25ext%25&d=&s=90&id=cdr-a&inbound`,
  )
})
