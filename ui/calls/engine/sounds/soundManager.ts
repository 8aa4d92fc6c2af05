// Every sound of a call that isn't the call itself: ringtone, call-waiting beep, ring-back and key tones.
import { audioElement } from '#ui/calls/engine/sounds/audioElements.ts'
import { ringtoneSource } from '#ui/calls/engine/sounds/ringtoneSource.ts'
import { Tone } from '#ui/calls/engine/sounds/tone.ts'
import { toError } from '#ui/foundation/checks.ts'
import { logger } from '#ui/foundation/logger.ts'
import { RingtoneType } from '#ui/foundation/values/ringtone.ts'
import { store } from '#ui/state/store.ts'

const BEEP = { frequency: 440, gain: 0.25, startsAt: [0, 0.4], seconds: 0.3, everyMs: 10_400 }

/** Not every browser lets a context choose its device. */
type RoutableContext = AudioContext & { setSinkId?(deviceId: string): Promise<void> }

class SoundManager {
  /** Made with the first beep or key: it keeps the sound card awake. */
  #context: RoutableContext | undefined
  #tone: Tone | undefined
  #ringingDevice = ''
  /** A call wants the ringtone, also where the user has chosen silence. */
  #isRinging = false
  #callWaitingTimer: ReturnType<typeof setTimeout> | undefined

  /** @param ringingCount with the new call; only the first that rings starts a sound */
  playIncomingCallSounds(ringingCount: number, hasActiveCalls: boolean): void {
    if (ringingCount !== 1) return
    if (!hasActiveCalls) this.#playRing()
    else if (store.state.preferences.phone.callWaitingBeep) this.#playCallWaitingBeep()
  }

  restartIncomingCallSounds(hasActiveCalls: boolean): void {
    this.stopIncomingCallSounds()
    this.playIncomingCallSounds(1, hasActiveCalls)
  }

  /** The user has chosen another ringtone: a call that rings goes on with that, from its beginning. */
  applyRingtoneChoice(): void {
    if (!this.#isRinging) return
    stop(audioElement('ringtone'))
    this.#playRing()
  }

  stopIncomingCallSounds(): void {
    this.#isRinging = false
    stop(audioElement('ringtone'))
    clearTimeout(this.#callWaitingTimer)
    this.#callWaitingTimer = undefined
  }

  playOutgoingCallSounds(): void {
    const dialtone = audioElement('dialtone')
    if (dialtone?.paused) play(dialtone, 'Failed to play dial tone:')
  }

  stopOutgoingCallSounds(): void {
    stop(audioElement('dialtone'))
  }

  /** Sounds until `stopDtmf`. */
  playDtmf(key: string): void {
    const context = this.#runningContext()
    this.#tone ??= new Tone(context)
    this.#tone.start(key)
  }

  stopDtmf(): void {
    this.#tone?.stop()
  }

  /** For beeps and key tones. */
  setRingingDevice(deviceId: string): void {
    this.#ringingDevice = deviceId
    // A context calls the system's own choice by the empty name.
    this.#context?.setSinkId?.(deviceId === 'default' ? '' : deviceId).catch((error: unknown) => {
      logger.media.error('Failed to set audio context sink:', { error })
    })
  }

  #runningContext(): AudioContext {
    if (!this.#context) {
      this.#context = new AudioContext()
      if (this.#ringingDevice) this.setRingingDevice(this.#ringingDevice)
    }
    if (this.#context.state === 'suspended') void this.#context.resume()
    return this.#context
  }

  #playRing(): void {
    this.#isRinging = true
    const { phone, audio } = store.state.preferences
    const ringtone = audioElement('ringtone')
    if (phone.ringtoneType === RingtoneType.SILENT || !ringtone?.paused) return
    const source = ringtoneSource()
    if (ringtone.getAttribute('src') !== source) ringtone.src = source
    ringtone.volume = audio.ringVolume
    play(ringtone, 'Failed to play ringtone:')
  }

  #playCallWaitingBeep(): void {
    if (this.#callWaitingTimer) return
    const context = this.#runningContext()
    for (const offset of BEEP.startsAt) {
      const oscillator = new OscillatorNode(context, { frequency: BEEP.frequency })
      oscillator.connect(new GainNode(context, { gain: BEEP.gain })).connect(context.destination)
      oscillator.start(context.currentTime + offset)
      oscillator.stop(context.currentTime + offset + BEEP.seconds)
    }
    this.#callWaitingTimer = setTimeout(() => {
      this.#callWaitingTimer = undefined
      this.#playCallWaitingBeep()
    }, BEEP.everyMs)
  }
}

function play(element: HTMLAudioElement, failure: string): void {
  element.play().catch((error: unknown) => {
    // A sound that is stopped before it has begun hasn't failed.
    if (toError(error).name !== 'AbortError') logger.media.error(failure, { error })
  })
}

function stop(element: HTMLAudioElement | null): void {
  if (!element || element.paused) return
  element.pause()
  element.currentTime = 0
}

export const soundManager = new SoundManager()
