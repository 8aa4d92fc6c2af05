// @vitest-environment happy-dom
// The sound of a meeting: who is muted is silent, and who has left keeps no microphone open, whatever happens meanwhile.
import '#ui/testing/desktopPage.ts'
import '#ui/testing/store.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import '#ui/calls/engine/register.ts'
import type { SipAgentOptions } from '#ui/calls/engine/softphone/sipAgent.ts'
import { startDictation } from '#ui/calls/engine/softphone/soundOwner.ts'
import { fakeDialog, type FakeDialog } from '#ui/calls/engine/testing/fakeDialog.ts'
import { heldCall } from '#ui/calls/engine/testing/heldCall.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import {
  join,
  joinAudio,
  leave,
  muteAudio,
  rest,
  setAudioInputDevice,
  setAudioOutputDevice,
  setNoiseSuppression,
  unmuteAudio,
  yieldSound,
} from '#ui/meetings/engine/audio/index.ts'
import { startNoiseSuppression } from '#ui/meetings/engine/audio/noiseSuppression.ts'
import { useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import { CallState } from '#ui/session/calls.wire.ts'
import { commandReplies } from '#ui/session/routing/commandReplies.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import { commit, dispatch } from '#ui/state/store.ts'

/**
 * Stands in for a MediaStreamTrack. As in a browser, `stop` fires no `ended` event, so a test that
 * plays a lost device has to dispatch it itself.
 */
class Track extends EventTarget {
  /** The chosen microphone's id; undefined for the system's choice. */
  device: string | undefined
  enabled = true
  readyState = 'live'
  stop() {
    this.readyState = 'ended'
  }
}
/**
 * Holds each track made since the last `beforeEach`, a filter's output as well as what the
 * microphone captured, in the order of creation.
 */
let tracks: Track[]
function capture(): Track {
  const track = new Track()
  tracks.push(track)
  return track
}
/**
 * Counts muted tracks too, since a muted microphone is still open. `heard` leaves them out, so one
 * muted call gives `open()` 1 and `heard()` 0.
 */
const open = () => tracks.filter(({ readyState }) => readyState === 'live').length
const heard = () => tracks.filter(({ enabled, readyState }) => enabled && readyState === 'live').length

/** Each agent waits for this promise before it connects. */
let connecting: Promise<unknown>
/**
 * In order of creation. As `ConferenceCall` makes one agent per start, the length tells how often
 * the conference was tried.
 */
let agents: Agent[]
class Agent {
  readonly options: SipAgentOptions
  readonly dialogs: FakeDialog[] = []
  isStopped = false
  constructor(options: SipAgentOptions) {
    this.options = options
    agents.push(this)
  }
  /**
   * `ConferenceCall` mutes, switches and ends whatever is listed here, so a call that is over has
   * to drop out.
   */
  get sessions() {
    return this.dialogs.map(({ sip }) => sip).filter(({ isTerminated }) => !isTerminated)
  }
  /**
   * Reads `connecting` at the moment of the call, so a test can swap the promise before it enters
   * and decide how this agent's link turns out.
   */
  connect = () => connecting
  stop() {
    this.isStopped = true
    for (const session of this.sessions) session.dispose()
    return Promise.resolve()
  }
  createCall(number: string) {
    const dialog = fakeDialog({ callId: String(this.dialogs.length), number, isOutgoing: true })
    // The library opens the microphone before it sends the INVITE.
    dialog.session.invite = async (options) => {
      // Because of this the microphone already counts as open while the conference has yet to
      // answer.
      await dialog.sip.microphone.open(this.options.microphoneId())
      return dialog.invites.push(options)
    }
    this.dialogs.push(dialog)
    return dialog.sip
  }
}
// Vitest moves this mock above the imports, where `Agent` isn't initialised yet. The getter puts
// off reading the class until somebody asks for `SipAgent`.
vi.mock('#ui/calls/engine/softphone/sipAgent.ts', () => ({
  get SipAgent() {
    return Agent
  },
}))
/** By activity: the function that tells this tab whether another tab is busy with it. */
const otherTabs = vi.hoisted(() => new Map<string, (isSo: boolean) => void>())
// The factory keeps the callbacks in a hoisted map, which exists even when a module registers
// while the imports are still loading. A test then plays the other tab by calling them.
vi.mock('#ui/foundation/system/otherTabs.ts', () => ({
  tellOtherTabs() {},
  followOtherTabs: (activity: string, tell: (isSo: boolean) => void) => otherTabs.set(activity, tell),
}))
vi.mock('#ui/meetings/engine/audio/noiseSuppression.ts', () => ({ startNoiseSuppression: vi.fn() }))

const ownSide = useOwnSideStore()
/**
 * `ConferenceCall.start` imports the agent dynamically, which timers alone don't bring to an end.
 * The last advance runs what the finished import has set off.
 */
const wait = async (ms = 0) => {
  await vi.advanceTimersByTimeAsync(ms)
  await vi.dynamicImportSettled()
  await vi.advanceTimersByTimeAsync(0)
}

/**
 * The port in the address matters: the first test expects the host `meet.test` without it.
 */
const meeting = {
  data: { uuid: 'own', number: '4711', ws_sip_url: 'wss://meet.test:8443/sip' },
  iceServers: [{ urls: 'turn:meet.test' }],
}
/**
 * `join` resolves only once the conference has answered or the try has failed, so awaiting it here
 * would hang. Afterwards the call is placed but unanswered, unless the link is held back.
 */
async function enter(isMicrophoneWanted = false): Promise<void> {
  void join({ ...meeting, isMicrophoneWanted } as never)
  await wait()
}
/**
 * Answers the call of the newest agent, which after a lost link is the one that is to take over.
 */
const answer = async () => {
  agents.at(-1)?.dialogs[0]?.establish()
  await wait()
}

beforeEach(async () => {
  vi.useFakeTimers()
  // Without an `audioinput` in the list `startAudio` returns false before it makes any call.
  const mediaDevices = {
    enumerateDevices: () => Promise.resolve([{ kind: 'audioinput' }]),
    getUserMedia: ({ audio }: { audio: { deviceId?: { exact: string } } }) =>
      Promise.resolve({
        getAudioTracks: () => [Object.assign(capture(), { device: audio.deviceId?.exact })],
      }),
    addEventListener() {},
  }
  Object.defineProperty(navigator, 'mediaDevices', { value: mediaDevices, configurable: true })
  // Noise suppression fails unless a test provides a filter for itself.
  vi.mocked(startNoiseSuppression).mockRejectedValue(new Error('No worklets'))
  // The audio module keeps its state between tests, so the last call is ended first. Ending may
  // wait 2000 ms for the server on the faked clock: awaiting `left` before advancing it could
  // hang. The lists are emptied only after that.
  const left = leave()
  await wait(5000)
  await left
  ;[tracks, agents, connecting] = [[], [], Promise.resolve()]
})

test('a muted microphone stays so when it changes, when noise is taken out, and when the link goes', async () => {
  await enter()
  const { iceServers } = meeting
  expect(agents[0]?.options).toMatchObject({ host: 'meet.test', user: 'meeting-own', iceServers })
  // The call goes out with the microphone open but muted, as `enter` asks for no open one by
  // default.
  expect([agents[0]?.dialogs[0]?.session.remoteIdentity.uri.user, open(), heard()]).toEqual([
    'meeting-4711',
    1,
    0,
  ])
  await answer()

  // The filter works only while somebody can hear it.
  const lead = vi.fn(() => {
    const track = capture()
    return { track: track as never, stop: () => track.stop() }
  })
  vi.mocked(startNoiseSuppression).mockResolvedValueOnce({ lead, stop() {} })
  void setNoiseSuppression(true)
  await wait()
  // Suppression is on, yet the filter callback in `createCall` checks `microphoneEnabled` first
  // and never gets to `lead`.
  expect([ownSide.noiseSuppressionEnabled, lead.mock.calls.length, heard()]).toEqual([true, 0, 0])
  void unmuteAudio()
  await wait()
  // Two tracks are live: the captured one and the filter's output made from it.
  expect([lead.mock.calls.length, open()]).toEqual([1, 2])
  void muteAudio()
  await wait()
  // Muting decides on the filter anew: its output is stopped and the captured track stays, open
  // but silent.
  expect([lead.mock.calls.length, open(), heard()]).toEqual([1, 1, 0])
  void setNoiseSuppression(false)
  // This is what happens when the device is plugged in again.
  ownSide.selectedAudioInputDevice = 'desk'
  await wait()
  expect([open(), heard(), tracks.at(-1)?.device]).toEqual([1, 0, 'desk'])

  void unmuteAudio()
  // There is no wait before this check: the watcher on `microphoneEnabled` is synchronous, so
  // muting takes effect at once.
  expect(heard()).toBe(1)
  // The connection to the server fails first, then the sound, and at last the server ends what it has left of the call.
  for (let times = 0; times < 2; times++) agents[0]?.options.onConnectionLost(new Error('Cut'))
  // Muted between the loss and the next try. The new call has to take this over from
  // `microphoneEnabled` when it is created.
  void muteAudio()
  expect(heard()).toBe(0)
  // The first pause is 500 ms, so the second agent is there by now. Two reports of a loss have led
  // to one replacement, not two.
  await wait(1000)
  expect([agents.length, heard()]).toEqual([2, 0])
  // The server ends the lost call before the new one is answered. This must not count as the end
  // of the sound, or `leaveAudio` would stop the replacement too.
  agents[0]?.dialogs[0]?.end()
  await answer()
  // Longer than the 2000 ms for which ending the lost call may wait, so its agent is stopped by
  // the next check.
  await wait(3000)
  expect([agents[0]?.isStopped, open(), heard(), ownSide.audioState]).toEqual([
    true,
    1,
    0,
    'audioJoinSuccess',
  ])

  // The same loss with an open microphone: the third call comes unmuted, as the second came muted.
  void unmuteAudio()
  agents[1]?.options.onConnectionLost(new Error('Cut'))
  await wait(1000)
  await answer()
  await wait(3000)
  expect([agents.length, open(), heard()]).toEqual([3, 1, 1])
})

test.each(['before the link is there', 'before the answer', 'in the call'])(
  'whoever leaves %s has no call and no microphone open',
  async (moment) => {
    const link = Promise.withResolvers<undefined>()
    // The agent then exists without a session. When the link comes after all, `start` has to
    // notice that the call is over and place none.
    if (moment === 'before the link is there') connecting = link.promise
    await enter()
    if (moment === 'in the call') await answer()
    const left = leave()
    // Checked before anything is awaited: the microphone closes while `leave` is still running,
    // not when the server confirms.
    expect(open()).toBe(0)
    link.resolve(undefined)
    await wait(3000)
    await left
    expect([agents[0]?.isStopped, agents[0]?.sessions.length, open()]).toEqual([true, 0, 0])
    expect(ownSide.audioState).toBe('audioDisconnected')
  },
)

test('the phone call that is talked on has the microphone, else the meeting, which comes back muted and says so', async () => {
  // The test never calls `yieldSound` itself; the phone's side reaches it through this engine.
  registerEngine('meetingSession', { yieldSound } as never)
  const told = vi.spyOn(toast, 'info').mockReturnValue('')
  // Empties the record as it reads it, so each check sees only the notices since the one before.
  const notices = () => told.mock.calls.splice(0).map(([text]) => text)
  const hold = async (onHold: boolean) => {
    commit('callmanager/SET_SOFTPHONE_OPTIONS', { callId: 'sip-a', onHold })
    await wait()
  }
  await enter(true)
  await answer()
  commit('callmanager/ADD_CALL_SESSION', heldCall('a'))
  expect([heard(), ownSide.microphoneEnabled]).toEqual([0, false])
  void unmuteAudio()
  // `unmuteAudio` returns early here and leaves `isLent` set, which is why the notice still comes
  // once the call is held.
  expect([heard(), notices()]).toEqual([0, [expect.stringContaining('on hold')]])

  await hold(true)
  expect([heard(), notices()]).toEqual([0, [expect.stringContaining('muted')]])
  void unmuteAudio()
  expect(heard()).toBe(1)
  await hold(false)
  expect(heard()).toBe(0)
  // Whoever mutes themselves during the call clears `isLent`, so holding it brings no notice.
  void muteAudio()
  await hold(true)
  expect([heard(), notices()]).toEqual([0, []])

  await hold(false)
  void leave()
  await wait(3000)
  await enter(true)
  await answer()
  // The microphone was wanted, but the phone call still has the sound when the conference answers.
  // `startAudio` then only sets `isLent`, and the notice follows when the call is dropped.
  expect(heard()).toBe(0)
  commit('callmanager/DROP_SIP_SESSION', 'sip-a')
  await wait()
  expect([heard(), notices()]).toEqual([0, [expect.stringContaining('muted')]])

  // This phone call comes and ends before the meeting's sound is there.
  void leave()
  await wait(3000)
  await enter(true)
  // The wish for an open microphone is withdrawn before the answer, so the meeting begins muted
  // even though the phone call is already over.
  commit('callmanager/ADD_CALL_SESSION', heldCall('b'))
  commit('callmanager/DROP_SIP_SESSION', 'sip-b')
  await answer()
  expect([heard(), notices()]).toEqual([0, [expect.stringContaining('muted')]])
})

test('whoever answers on another phone isn’t heard in the meeting until they say so, or the call is over', async () => {
  registerEngine('meetingSession', { yieldSound } as never)
  const told = vi.spyOn(toast, 'info').mockReturnValue('')
  const answerOnDeskPhone = (uid: string) => {
    const record = { uid, state: CallState.RINGING, connectedNum: '102' } as const
    commit('callmanager/ADD_CALL_SESSION', heldCall(uid, record, { softphone: false }))
    void dispatch('callmanager/connectCall', { ...record, state: CallState.CONNECTED } as never)
  }
  await enter(true)
  await answer()
  answerOnDeskPhone('a')
  expect(heard()).toBe(0)
  void unmuteAudio()
  // Unlike a call on this phone, one on another phone doesn't keep the user from unmuting.
  expect(heard()).toBe(1)
  answerOnDeskPhone('b')
  commit('callmanager/REMOVE_CALL_SESSION_BY_UID', 'a')
  await wait()
  // Call `b` still goes on, so the end of `a` brings no notice yet.
  expect([heard(), told.mock.calls]).toEqual([0, []])
  commit('callmanager/REMOVE_CALL_SESSION_BY_UID', 'b')
  await wait()
  expect([heard(), told.mock.calls]).toEqual([0, [[expect.stringContaining('muted'), expect.anything()]]])
})

test('whoever was muted in the meeting for a call that can’t move to another phone is told', async () => {
  registerEngine('meetingSession', { yieldSound } as never)
  vi.spyOn(toast, 'error').mockReturnValue('')
  const told = vi.spyOn(toast, 'info').mockReturnValue('')
  await enter(true)
  await answer()
  void dispatch('callmanager/hushThisPhone', 'a')
  expect([heard(), told.mock.calls]).toEqual([0, []])
  // The reply bears the id given to `hushThisPhone` and an error code. Only then is the user told
  // that the microphone is still closed.
  commandReplies.switch_device?.({ actionid: 'a', error_code: 311 }, '')
  await wait()
  expect(told.mock.calls).toEqual([[expect.stringContaining('muted'), expect.anything()]])
})

test.each([
  ['speaks on the phone', 'phone', 0],
  ['speaks on another phone', 'other-phone', 1],
  ['records a voice message', 'dictation', 1],
])('whoever %s in another tab isn’t heard in the meeting', async (_, activity, heardOnceUnmuted) => {
  registerEngine('meetingSession', { yieldSound } as never)
  vi.spyOn(toast, 'info').mockReturnValue('')
  await enter(true)
  await answer()
  expect(heard()).toBe(1)
  otherTabs.get(activity)?.(true)
  await wait()
  expect(heard()).toBe(0)
  void unmuteAudio()
  expect(heard()).toBe(heardOnceUnmuted)
  // Ends the other tab's activity, so that it doesn't last into the next test.
  otherTabs.get(activity)?.(false)
  await wait()
})

test('whoever unmutes ends their voice message, and nobody hears the room in which a laptop is opened again', async () => {
  await enter(true)
  await answer()
  // The arrow function puts off reading `giveBack`, which has no value until `startDictation` has
  // returned.
  const giveBack = startDictation(() => giveBack())
  expect(heard()).toBe(0)
  void unmuteAudio()
  await wait()
  expect(heard()).toBe(1)
  // `rest` mutes before the link goes, so the call that takes over comes muted as well.
  rest()
  agents[0]?.options.onConnectionLost(new Error('Asleep'))
  await wait(1000)
  await answer()
  expect([agents.length, heard()]).toEqual([2, 0])
})

test('whoever talks to nobody sees that the sound is lost, until another call has it again', async () => {
  await enter(true)
  const none = () => []
  const connection = Object.assign(new EventTarget(), { getSenders: none, getReceivers: none })
  // Must be in place before the answer, since `ConferenceCall` starts to listen to the connection
  // right after it.
  Object.assign(agents[0]!.dialogs[0]!.session, { sessionDescriptionHandler: { peerConnection: connection } })
  await answer()
  const seen: boolean[] = []
  for (const connectionState of ['disconnected', 'connected', 'failed']) {
    Object.assign(connection, { connectionState }).dispatchEvent(new Event('connectionstatechange'))
    seen.push(ownSide.isSoundLost)
  }
  // `failed` has also counted as a loss, so a second call is placed after 500 ms. Its answer
  // resets `isSoundLost`.
  await wait(1000)
  await answer()
  expect([...seen, ownSide.isSoundLost, heard()]).toEqual([true, false, true, false, 1])
})

test('a headset that dropped out for a moment has the meeting again, not what stood in for it', async () => {
  const playOn = vi.fn(() => Promise.resolve())
  Object.assign(HTMLMediaElement.prototype, { setSinkId: playOn })
  await enter(true)
  await answer()
  const inUse = () => tracks.filter(({ readyState }) => readyState === 'live').map(({ device }) => device)
  void setAudioInputDevice('headset')
  void setAudioOutputDevice('earphones')
  await wait()
  // Forgets the calls made so far, so that the last check sees only what the new device list
  // causes.
  playOn.mockClear()
  const [headset] = tracks.slice(-1)
  headset?.stop()
  headset?.dispatchEvent(new Event('ended'))
  await wait()
  // The system's choice stands in, while `headset` remains the selected device.
  expect(inUse()).toEqual([undefined])
  // The headset is back before any list of devices has lacked it.
  commit('media/SET_DEVICE_LIST', [{ kind: 'audioinput', deviceId: 'headset' }] as never)
  await wait()
  // Neither selected id has changed; the new list alone makes both watchers take the devices up
  // again.
  expect([inUse(), heard(), playOn.mock.calls]).toEqual([['headset'], 1, [['earphones']]])
})

test('when noise can’t be taken out the switch goes back, and the user is heard all the same', async () => {
  await enter(true)
  await answer()
  void setNoiseSuppression(true)
  await wait()
  // Another microphone is opened after the failure, which shows that its track goes out unfiltered
  // instead of being lost.
  void setAudioInputDevice('desk')
  await wait()
  expect([ownSide.noiseSuppressionEnabled, heard()]).toEqual([false, 1])
})

test('the end of the call at the other side ends the sound, and a lost call is not tried again once it is refused', async () => {
  await enter()
  await answer()
  ownSide.pushToTalkEnabled = true
  agents[0]?.dialogs[0]?.end()
  await wait()
  expect([ownSide.audioState, ownSide.pushToTalkEnabled, open()]).toEqual(['audioDisconnected', false, 0])

  // The server's hanging up has ended the sound, so entering again makes a second agent, and the
  // try after the cut a third.
  await enter()
  await answer()
  agents.at(-1)?.options.onConnectionLost(new Error('Cut'))
  await wait(1000)
  await agents.at(-1)?.dialogs[0]?.respond(403)
  agents.at(-1)?.dialogs[0]?.end()
  // Well beyond the longest pause of 15 seconds, so another try would show as a fourth agent.
  await wait(60_000)
  expect([agents.length, ownSide.audioState, open()]).toEqual([3, 'audioDisconnected', 0])
})

test('whoever is muted before the sound is there comes muted', async () => {
  await enter(true)
  // Withdraws the wish given to `enter`, which `startAudio` reads only after the answer.
  void muteAudio()
  await answer()
  expect([open(), heard()]).toEqual([1, 0])
})

test('only the user joins a sound that could not be reached, and then begins muted', async () => {
  connecting = Promise.reject(new Error('No network'))
  // Keeps the rejection from being reported as unhandled before an agent waits for the promise.
  connecting.catch(() => {})
  await enter(true)
  const [tried] = agents
  // The network is back, so a retry would succeed and show as another agent.
  connecting = Promise.resolve()
  await wait(60_000)
  expect([agents, ownSide.audioState]).toEqual([[tried], 'audioJoinFailed'])

  // The first round loses the link before the answer and fails again; the second is answered. With
  // the first try that makes three agents. The sound begins muted although `enter` had asked for
  // an open microphone, since that choice held for one try.
  for (const isAnswered of [false, true]) {
    void joinAudio()
    await wait()
    if (isAnswered) await answer()
    else agents.at(-1)?.options.onConnectionLost(new Error('Cut'))
    await wait(60_000)
  }
  expect([ownSide.audioState, agents.length, open(), heard()]).toEqual(['audioJoinSuccess', 3, 1, 0])
})
