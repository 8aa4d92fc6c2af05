// A signed-in page with the whole call engine, between a SIP server and a proxy that the test plays. Its timers are
// the test's. The test's file begins with `// @vitest-environment happy-dom`.
import '#ui/testing/store.ts'
import '#ui/calls/engine/register.ts'
import { RegistererState } from 'sip.js'
import { afterEach, beforeEach, vi } from 'vitest'
import { callManager } from '#ui/calls/engine/callmanager/callManager.ts'
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import type { SipAgentOptions } from '#ui/calls/engine/softphone/sipAgent.ts'
import { softphone } from '#ui/calls/engine/softphone/softphone.ts'
import { fakeDialog, type FakeDialog } from '#ui/calls/engine/testing/fakeDialog.ts'
import { chat } from '#ui/chat/engine/store/chat.store.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { CallCtype, CallState, type CallRecord } from '#ui/session/calls.wire.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { addModule, commit, store } from '#ui/state/store.ts'

class FakeAgent {
  readonly options: SipAgentOptions
  readonly dialogs: (FakeDialog & { extraHeaders?: string[] })[] = []
  isRegistered = false
  isStopped = false
  /** How often the agent has connected, or tried to. */
  connections = 0
  unregisterAll = vi.fn(() => Promise.resolve())
  refresh = vi.fn(() => Promise.resolve())

  constructor(options: SipAgentOptions) {
    this.options = options
    phone.agents.push(this)
  }

  get sessions() {
    return this.dialogs.map(({ sip }) => sip).filter(({ isTerminated }) => !isTerminated)
  }

  connect() {
    this.connections++
    return phone.isServerUp ? Promise.resolve() : Promise.reject(new Error('Down'))
  }

  unregister = () => Promise.resolve()
  stop = () => Promise.resolve(void (this.isStopped = true))

  register() {
    this.isRegistered = true
    this.options.onRegistererState?.(RegistererState.Registered)
    return Promise.resolve()
  }

  loseConnection() {
    this.isRegistered = false
    this.options.onConnectionLost(new Error('Cut'))
  }

  createCall(number: string, extraHeaders: string[]) {
    const dialog = fakeDialog({ callId: `out-${this.dialogs.length}`, number, isOutgoing: true })
    this.dialogs.push({ ...dialog, extraHeaders })
    return dialog.sip
  }
}

/** What a microphone gives to one call. */
class FakeTrack extends EventTarget {
  enabled = true
  readyState = 'live'

  get isHeard() {
    return this.enabled && this.readyState === 'live'
  }

  stop() {
    this.readyState = 'ended'
  }
}

function getUserMedia() {
  if (!phone.hasMicrophone) return Promise.reject(new DOMException('No device', 'NotFoundError'))
  const track = new FakeTrack()
  phone.microphones.push(track)
  return Promise.resolve({ getAudioTracks: () => [track] })
}

addModule('chat', chat)
vi.doMock('#ui/calls/engine/softphone/sipAgent.ts', () => ({ SipAgent: FakeAgent }))

export const record = (uid: string, fields: Partial<CallRecord> = {}): CallRecord => ({
  uid,
  number: '101',
  state: CallState.RINGING,
  ctype: CallCtype.REGULAR,
  cdr_uid: `cdr-${uid}`,
  connectedNum: '102',
  connectedName: 'Tomasz',
  incoming: 1,
  time: 1,
  ...fields,
})

function present<Value>(value: Value | undefined): Value {
  if (value === undefined) throw new Error('It is not there')
  return value
}

export const phone = {
  agents: [] as FakeAgent[],
  isServerUp: true,
  hasMicrophone: true,
  /** One for each call that was answered, the newest last. */
  microphones: [] as FakeTrack[],
  toasts: [] as string[],
  /** What the proxy was asked to do, as "hangup a". */
  commands: [] as string[],

  get agent(): FakeAgent {
    return present(phone.agents.at(-1))
  },
  get calls(): readonly CallSession[] {
    return store.state.callmanager.callSessions
  },
  call: (uid: string): CallSession => present(store.getters['callmanager/getCallSessionByUid'](uid)),

  /** Lets the time pass, and a registration that is due run through. */
  async wait(ms = 0): Promise<void> {
    await vi.advanceTimersByTimeAsync(ms)
    await vi.dynamicImportSettled()
    await vi.advanceTimersByTimeAsync(0)
  },

  /** The INVITE of the call with that uid comes in. */
  invite(uid: string, headers: Record<string, string> = {}): FakeDialog {
    const dialog = fakeDialog({ callId: `sip-${uid}`, headers: { 'x-varnok-id': uid, ...headers } })
    phone.agent.dialogs.push(dialog)
    phone.agent.options.onInvite(dialog.sip)
    return dialog
  },

  ring(uid: string, fields?: Partial<CallRecord>): FakeDialog {
    callManager.startCall(record(uid, fields))
    return phone.invite(uid)
  },

  /** A call comes in and is answered on the softphone. */
  async speak(uid: string, fields?: Partial<CallRecord>): Promise<FakeDialog> {
    const dialog = phone.ring(uid, fields)
    callManager.answerCallSession(phone.call(uid))
    await phone.wait()
    callManager.connectCall(record(uid, { ...fields, state: CallState.CONNECTED }))
    return dialog
  },

  /** The softphone calls, and the PBX reports that under the uid. */
  dial(uid: string, number: string, connectedNum = number) {
    softphone.inviteSIP({ number })
    const dialog = present(phone.agent.dialogs.at(-1))
    const sip_call_id = dialog.sip.request.callId
    callManager.startCall(record(uid, { state: CallState.DIALING, incoming: 0, connectedNum, sip_call_id }))
    return dialog
  },
}

emitter.on('call-hangup', (uid) => phone.commands.push(`hangup ${uid}`))
emitter.on('transfer-attended-cancel', (uid) => phone.commands.push(`cancel ${uid}`))

beforeEach(async () => {
  vi.useFakeTimers()
  vi.spyOn(toast, 'error').mockImplementation((text, { about } = {}) =>
    String(phone.toasts.push(about ? `${about}: ${text}` : text)),
  )
  Object.defineProperty(navigator, 'mediaDevices', { value: { getUserMedia }, configurable: true })
  Object.assign(phone, { agents: [], microphones: [], toasts: [], commands: [] })
  Object.assign(phone, { isServerUp: true, hasMicrophone: true })
  commit(
    'SET_CONTACTS',
    ['102', '103'].map((extension) => new Contact({ user_id: `user-${extension}`, extension })),
  )
  softphone.initializeEventListeners()
  softphone.authSIP({ extension: '101', name: 'Nora' }, 'secret')
  await phone.wait()
  // These notices would be about calls that the test before has left.
  phone.toasts = []
})

afterEach(() => {
  softphone.forceTeardown()
  for (const end of ['link', 'user'] as const) commit('CLEAR_STATE', end)
  vi.useRealTimers()
  vi.restoreAllMocks()
})
