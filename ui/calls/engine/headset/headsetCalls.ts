// Keeps the headset informed of the calls. It is told how they stand, however that came about: also of a call that was answered
// on another phone, that waits because the user speaks on the next, or that ran before the headset was plugged in.
import type HeadsetService from 'softphone-vendor-headsets'
import { watch, type WatchHandle } from 'vue'
import type { ButtonPress } from '#ui/calls/engine/headset/headsetButtons.ts'
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { logger } from '#ui/foundation/logger.ts'
import { steadyNow } from '#ui/foundation/time/steadyNow.ts'
import { store } from '#ui/state/store.ts'

export const POLY = /poly|plantronics/i
export const EPOS = /sennheiser|epos/i
/**
 * For how long after going off the hook the headset isn't told of a caller who rings. It reports going off the hook a moment
 * later, and that would pass for the answer to this caller.
 */
const OFF_HOOK_MS = 1000

interface KnownCall {
  readonly uid: string
  /** The id under which the headset knows the call. A number wouldn't do: two may call from the same, or from none. */
  readonly id: string
  isRinging: boolean
  isHeld: boolean
}

export const logFailure = (error: unknown): void => logger.media.warn('The headset did not follow', { error })

const liveCalls = () => store.state.callmanager.callSessions.filter(({ call, wrapup }) => call.uid && !wrapup)

/** Whether the call still rings for the user. The softphone's answer counts before the PBX has reported it. */
const isRinging = ({ call, ringing, connectingState }: CallSession) =>
  ringing && !connectingState && call.incoming !== 0

export class HeadsetCalls {
  /** When the headset has last heard of a call's begin or end, by `steadyNow`. */
  lastChange = -Infinity
  readonly #headset: HeadsetService
  readonly #known = new Map<string, KnownCall>()
  #offHookAt = -Infinity
  #later: ReturnType<typeof setTimeout> | undefined
  readonly #watches: WatchHandle[]

  constructor(headset: HeadsetService) {
    this.#headset = headset
    this.#watches = [
      watch(
        () =>
          liveCalls().map((session) => [
            session.call.uid,
            isRinging(session),
            session.softphone_options.onHold,
          ]),
        () => this.tell(),
      ),
      // The headset has one microphone for all calls, so it follows the call in which the user is heard.
      watch(
        () => liveCalls().find(({ isHeard }) => isHeard)?.softphone_options.micMuted,
        (isMuted) => isMuted !== undefined && headset.setMute(isMuted).catch(logFailure),
      ),
    ]
  }

  /** Brings the headset up to date. */
  tell(): void {
    clearTimeout(this.#later)
    const vendor = this.#vendor
    if (!vendor?.isConnected) {
      this.#known.clear()
      return
    }
    const calls = this.#knowsOneCall ? this.#oneAtATime() : liveCalls()
    for (const known of [...this.#known.values()])
      if (!calls.some(({ call }) => call.uid === known.uid)) this.#end(known)
    for (const session of calls) this.#update(session)
  }

  /**
   * Finds the call for which a button was pressed. The press has changed what the headset believes, which is noted here, so
   * that `tell` can put it right where the call didn't follow.
   */
  findPressed(event: string, { conversationId, holdRequested }: ButtonPress): CallSession | undefined {
    const isAboutRinging = event === 'deviceAnsweredCall' || event === 'deviceRejectedCall'
    const known = [...this.#known.values()].find((call) =>
      this.#knowsOneCall ? call.isRinging === isAboutRinging : call.id === conversationId,
    )
    if (!known) return undefined
    if (event === 'deviceAnsweredCall') known.isRinging = false
    if (event === 'deviceHoldStatusChanged') known.isHeld = !!holdRequested
    return liveCalls().find(({ call }) => call.uid === known.uid)
  }

  tellAnew(uid: string): void {
    const known = this.#known.get(uid)
    if (known) this.#end(known)
    this.tell()
  }

  /** Ends all calls for the headset. It goes on the hook, and forgets that it was muted. */
  stop(): void {
    clearTimeout(this.#later)
    for (const stopWatching of this.#watches) stopWatching()
    for (const known of [...this.#known.values()]) this.#end(known)
  }

  /** Null before a headset is chosen, whatever its type says. */
  get #vendor(): HeadsetService['selectedImplementation'] | null | undefined {
    return this.#headset.selectedImplementation
  }

  /** Headsets of Poly and EPOS keep several calls apart. All others would end or hold the wrong one. */
  get #knowsOneCall(): boolean {
    const name = this.#vendor?.vendorName ?? ''
    return !POLY.test(name) && !EPOS.test(name)
  }

  /**
   * What a headset is told that knows only one call at a time: the call that the user speaks on, and beside it the first that
   * rings. Whoever rings comes before whoever waits.
   */
  #oneAtATime(): CallSession[] {
    const calls = liveCalls()
    const ringing = calls.findLast(isRinging)
    const others = calls.filter((session) => !isRinging(session))
    const spokenOn = others.filter(({ softphone_options }) => !softphone_options.onHold)
    const own =
      spokenOn.find(({ softphone_options }) => softphone_options.softphone) ??
      spokenOn[0] ??
      (ringing ? undefined : (others.find(({ call }) => this.#known.has(call.uid)) ?? others[0]))
    if (!own) return ringing ? [ringing] : []
    if (!ringing) return [own]
    const isOffHook = this.#known.get(own.call.uid)?.isRinging === false
    const wait = isOffHook ? this.#offHookAt + OFF_HOOK_MS - steadyNow() : OFF_HOOK_MS
    if (wait <= 0) return [own, ringing]
    this.#later = setTimeout(() => this.tell(), wait)
    return [own]
  }

  #update(session: CallSession): void {
    const { uid } = session.call
    const now = { isRinging: isRinging(session), isHeld: session.softphone_options.onHold }
    const known = this.#known.get(uid)
    // The headset's button was pressed to answer the call, but the call couldn't be answered and still rings.
    const isGivenBack = known && now.isRinging && !known.isRinging
    if (isGivenBack) this.#end(known)
    if (!known || isGivenBack) {
      this.#begin({ uid, id: crypto.randomUUID(), ...now })
      return
    }
    if (known.isRinging && !now.isRinging) {
      this.#offHookAt = steadyNow()
      this.#headset.answerCall(known.id).catch(logFailure)
    }
    if (known.isHeld !== now.isHeld) this.#headset.setHold(known.id, now.isHeld).catch(logFailure)
    Object.assign(known, now)
  }

  #begin(call: KnownCall): void {
    const { uid, id, isRinging: rings, isHeld } = call
    const vendor = this.#vendor
    // Headsets of Poly stay muted from one call to the next.
    if (vendor && POLY.test(vendor.vendorName)) vendor.setMute(false).catch(logFailure)
    this.#known.set(uid, call)
    this.lastChange = steadyNow()
    if (!rings) this.#offHookAt = steadyNow()
    this.#headset[rings ? 'incomingCall' : 'outgoingCall']({ conversationId: id })
      .then(() => isHeld && this.#headset.setHold(id, true))
      .catch(logFailure)
  }

  /** Ends a call for the headset, whoever has hung up: it must neither ring on nor stay off the hook. */
  #end({ uid, id, isRinging: rings }: KnownCall): void {
    this.#known.delete(uid)
    this.lastChange = steadyNow()
    if (rings) {
      this.#headset.rejectCall(id).catch(logFailure)
      return
    }
    const vendor = this.#vendor
    if (vendor && EPOS.test(vendor.vendorName)) {
      const isAnotherHeld = [...this.#known.values()].some(({ isHeld }) => isHeld)
      vendor.endCall(id, !isAnotherHeld).catch(logFailure)
    } else this.#headset.endCall(id).catch(logFailure)
    // A headset that knows only one call also lets go of the one that rings beside it, so it has to be told of that again.
    if (this.#knowsOneCall) this.#known.clear()
  }
}
