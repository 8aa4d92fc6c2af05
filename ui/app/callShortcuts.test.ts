// @vitest-environment happy-dom
// Which call a shortcut reaches, and what it does to it.
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createApp, type App } from 'vue'
import { useCallKeyboardShortcuts } from '#ui/app/callShortcuts.ts'
import type { CallManager, CallSession } from '#ui/state/engines/calls.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'

let done: string[]
let app: App

beforeEach(() => {
  done = []
  app = createApp({
    setup: useCallKeyboardShortcuts,
    render: () => null,
  })
  app.mount(document.createElement('div'))
})
afterEach(() => app.unmount())

type Options = Partial<CallSession['softphone_options']>
const call = (uid: string, state: Partial<CallSession>, options: Options = {}): CallSession => ({
  call: { uid, connectedNum: '' },
  softphone_options: { softphone: true, ...options },
  ...state,
})

function calls(callSessions: CallSession[], callId?: string): void {
  const act = (command: string) => (session: CallSession) =>
    done.push(`${command} ${session.call?.uid ?? ''}`)
  const manager: Partial<CallManager> = {
    callSessions,
    activeCallContactData: { callId },
    answerCallSession: act('answer'),
    hangupCallSession: act('hangup'),
    holdCallSession: act('hold'),
    unholdCallSession: act('unhold'),
    muteCallSession: act('mute'),
    unmuteCallSession: act('unmute'),
  }
  registerEngine('callManager', manager as CallManager)
}

/** Gives whether the keys still type. */
function press(letter: string, more: KeyboardEventInit = {}): boolean {
  const keys = { key: letter, ctrlKey: true, altKey: true, bubbles: true, cancelable: true, ...more }
  return window.dispatchEvent(new KeyboardEvent('keydown', keys))
}

test('the ringing call is answered, unless another one is shown', () => {
  const sessions = [call('spoken', { incall: true }), call('ringing', { ringing: true })]
  calls(sessions)
  press('a')
  calls(sessions, 'spoken')
  press('a')
  press('h')
  expect(done).toEqual(['answer ringing', 'hangup spoken'])
})

test('of two calls the one that is not on hold is muted and held', () => {
  calls([call('held', { incall: true }, { onHold: true }), call('spoken', { incall: true })])
  press('m')
  press('m', { repeat: true })
  press('l')
  calls([call('held', { incall: true }, { onHold: true, micMuted: true })])
  press('m')
  press('l')
  expect(done).toEqual(['mute spoken', 'hold spoken', 'unmute held', 'unhold held'])
})

test('nothing happens to a call on a desk phone, without a call, or with one more key', () => {
  calls([call('desk', { incall: true }, { softphone: false })])
  expect([press('a'), press('m'), press('l'), press('h', { shiftKey: true })]).not.toContain(false)
  calls([])
  expect(press('h')).toBe(true)
  expect(done).toEqual([])
})
