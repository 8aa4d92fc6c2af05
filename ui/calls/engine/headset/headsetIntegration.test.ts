// @vitest-environment happy-dom
// The headset's buttons, and headsets that are plugged in, with the test in the place of the vendors' library.
import { phone, record } from '#ui/calls/engine/testing/phonePage.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { callManager } from '#ui/calls/engine/callmanager/callManager.ts'
import { headsetIntegration } from '#ui/calls/engine/headset/headsetIntegration.ts'
import { CallCtype, CallState } from '#ui/session/calls.wire.ts'
import { commit, dispatch, store } from '#ui/state/store.ts'

let tell: (event: { event: string; payload: unknown }) => void
let pointedAt: string[]
let told: string[]
const hid = new EventTarget()

vi.mock('softphone-vendor-headsets', () => {
  const follow = () => Promise.resolve()
  const library = {
    headsetEvents$: { subscribe: (listener: typeof tell) => ((tell = listener), { unsubscribe: follow }) },
    activeMicChange: (device: string) => pointedAt.push(device),
    incomingCall: follow,
    outgoingCall: follow,
    answerCall: (number: string) => Promise.resolve(told.push(`answer ${number}`)),
    rejectCall: (number: string) => Promise.resolve(told.push(`reject ${number}`)),
    endCall: (number: string) => Promise.resolve(told.push(`end ${number}`)),
    setMute: (isMuted: boolean) => Promise.resolve(told.push(isMuted ? 'mute' : 'unmute')),
  }
  return { default: { getInstance: () => library } }
})

const plugIn = (productName: string) =>
  hid.dispatchEvent(Object.assign(new Event('connect'), { device: { productName } }))

beforeEach(async () => {
  pointedAt = []
  told = []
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

test('its hold mutes a conference too, and its resume leaves that muted', async () => {
  await phone.speak('a', { ctype: CallCtype.CONFERENCE })
  for (const holdRequested of [true, false]) {
    tell({ event: 'deviceHoldStatusChanged', payload: { conversationId: '102', holdRequested } })
    expect(phone.call('a').softphone_options).toMatchObject({ onHold: holdRequested, micMuted: true })
  }
})

test('whoever is muted stays so when it opens its microphone because another call rings or is rejected', async () => {
  const press = (isMuted: boolean) => {
    tell({ event: 'deviceMuteStatusChanged', payload: { isMuted } })
    return phone.call('a').softphone_options.micMuted
  }
  await phone.speak('a')
  await phone.wait(5000)
  press(true)
  callManager.startCall(record('b', { connectedNum: '103' }))
  const afterRing = press(false)
  await phone.wait(5000)
  callManager.finishCall(record('b'))
  expect([afterRing, press(false), told]).toEqual([true, true, ['answer 102', 'mute', 'reject 103', 'mute']])
  await phone.wait(5000)
  expect(press(false)).toBe(false)
})

test('it answers and rejects the call that it names', async () => {
  const [first, second] = [phone.ring('a'), phone.ring('b', { connectedNum: '103' })]
  tell({ event: 'deviceRejectedCall', payload: { conversationId: '103' } })
  tell({ event: 'deviceAnsweredCall', payload: { conversationId: '102' } })
  expect(phone.commands).toEqual(['hangup b'])
  expect(second.session.reject).toHaveBeenCalledWith({ statusCode: 603 })
  await phone.wait()
  expect(first.session.accept).toHaveBeenCalledOnce()
})

test('its End takes an attended transfer back before it hangs up', async () => {
  await phone.speak('a')
  await dispatch('callmanager/setSupervisedUI', { uid: 'a', isSupervised: true, targetExtension: '103' })
  tell({ event: 'deviceEndedCall', payload: { conversationId: '102' } })
  await phone.wait(1000)
  expect(phone.commands).toEqual(['cancel a', 'hangup a'])
})

const connect = () => callManager.connectCall(record('a', { state: CallState.CONNECTED }))
const finish = () => callManager.finishCall(record('a'))
const handOn = () => callManager.updateCall(record('a', { state: CallState.CONNECTED, connectedNum: '103' }))
const hangUp = () => callManager.hangupCallSession(phone.call('a'))
const wrapUp = () => callManager.updateCallState({ uid: 'a', callState: CallState.WRAP_UP })
const loseLink = () => commit('CLEAR_STATE')

test.each([
  ['the caller gives up', [finish], ['reject 102']],
  ['the other side hangs up', [connect, finish], ['answer 102', 'end 102']],
  [
    'the user hangs up on another party than the first',
    [connect, handOn, hangUp, finish],
    ['answer 102', 'end 102'],
  ],
  ['the wrap-up begins', [connect, wrapUp], ['answer 102', 'end 102']],
  ['the link is lost', [loseLink], ['reject 102']],
])('it hears once of the end of a call when %s', (_, steps, expected) => {
  phone.ring('a')
  for (const step of steps) step()
  expect(told).toEqual(expected)
})

test('it goes on the hook when the user gives up a call that rings out', () => {
  phone.dial('a', '102')
  hangUp()
  expect(told).toEqual(['end 102'])
})
