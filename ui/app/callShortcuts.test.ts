// @vitest-environment happy-dom
// Which call a shortcut reaches, and what it does to it.
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createApp, type App } from 'vue'
import { heldCall } from '#ui/calls/engine/testing/heldCall.ts'
import { CallState } from '#ui/session/calls.wire.ts'
import { useCallKeyboardShortcuts } from '#ui/app/callShortcuts.ts'
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import type { CallManager } from '#ui/state/engines/ports.ts'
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

function calls(callSessions: CallSession[], callId?: string): void {
  const act = (command: string) => (session: CallSession) => done.push(`${command} ${session.call.uid}`)
  const manager: Partial<CallManager> = {
    callSessions,
    activeCallContactData: callId ? { callId, extension: '', userId: '' } : null,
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
  const sessions = [
    heldCall('spoken', { state: CallState.CONNECTED }),
    heldCall('ringing', { state: CallState.RINGING }),
  ]
  calls(sessions)
  press('a')
  calls(sessions, 'spoken')
  press('a')
  press('h')
  expect(done).toEqual(['answer ringing', 'hangup spoken'])
})

test('of two calls the one that is not on hold is muted and held', () => {
  calls([
    heldCall('held', { state: CallState.CONNECTED }, { onHold: true }),
    heldCall('spoken', { state: CallState.CONNECTED }),
  ])
  press('m')
  press('m', { repeat: true })
  press('l')
  calls([heldCall('held', { state: CallState.CONNECTED }, { onHold: true, micMuted: true })])
  press('m')
  press('l')
  expect(done).toEqual(['mute spoken', 'hold spoken', 'unmute held', 'unhold held'])
})

test('nothing happens to a call on a desk phone, without a call, or with one more key', () => {
  calls([heldCall('desk', { state: CallState.CONNECTED }, { softphone: false })])
  expect([press('a'), press('m'), press('l'), press('h', { shiftKey: true })]).not.toContain(false)
  calls([])
  expect(press('h')).toBe(true)
  expect(done).toEqual([])
})
