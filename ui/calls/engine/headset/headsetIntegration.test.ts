// @vitest-environment happy-dom
// The headset's buttons, and headsets that are plugged in, with the test in the place of the vendors' library.
import { phone } from '#ui/calls/engine/testing/phonePage.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { headsetIntegration } from '#ui/calls/engine/headset/headsetIntegration.ts'
import { CallCtype } from '#ui/session/calls.wire.ts'
import { dispatch, store } from '#ui/state/store.ts'

let tell: (event: { event: string; payload: unknown }) => void
let pointedAt: string[]
const hid = new EventTarget()

vi.mock('softphone-vendor-headsets', () => {
  const follow = () => Promise.resolve()
  const library = {
    headsetEvents$: { subscribe: (listener: typeof tell) => ((tell = listener), { unsubscribe: follow }) },
    activeMicChange: (device: string) => pointedAt.push(device),
    incomingCall: follow,
    answerCall: follow,
  }
  return { default: { getInstance: () => library } }
})

const plugIn = (productName: string) =>
  hid.dispatchEvent(Object.assign(new Event('connect'), { device: { productName } }))

beforeEach(async () => {
  pointedAt = []
  Object.defineProperty(navigator, 'hid', { value: hid, configurable: true })
  headsetIntegration.initHeadsetEventListeners()
  await dispatch('preferences/setHeadsetIntegrationEnabled', true)
  await phone.wait()
})
afterEach(() => headsetIntegration.unsubscribeFromHeadsetEvents())

test('the first headset is chosen and a second is not; a library that stays silent blocks no later choice', async () => {
  plugIn('Jabra Evolve')
  plugIn('Yealink A')
  expect([store.state.preferences.audio.headsetDevice, pointedAt]).toEqual([
    'Jabra Evolve',
    ['', 'Jabra Evolve'],
  ])
  await phone.wait(5000)
  for (const device of ['Yealink A', 'Yealink B']) await dispatch('preferences/setHeadsetDevice', device)
  expect(pointedAt.slice(2)).toEqual(['Yealink A', '', 'Yealink B'])
})

test('its hold mutes a conference too, and its resume leaves that muted', () => {
  phone.speak('a', { ctype: CallCtype.CONFERENCE })
  for (const holdRequested of [true, false]) {
    tell({ event: 'deviceHoldStatusChanged', payload: { conversationId: '102', holdRequested } })
    expect(phone.call('a').softphone_options).toMatchObject({ onHold: holdRequested, micMuted: true })
  }
})

test('it answers and rejects the call that it names', () => {
  const [first, second] = [phone.ring('a'), phone.ring('b', { connectedNum: '103' })]
  tell({ event: 'deviceRejectedCall', payload: { conversationId: '103' } })
  tell({ event: 'deviceAnsweredCall', payload: { conversationId: '102' } })
  expect(phone.commands).toEqual(['hangup b'])
  expect(second.session.reject).toHaveBeenCalledWith({ statusCode: 603 })
  expect(first.session.accept).toHaveBeenCalledOnce()
})
