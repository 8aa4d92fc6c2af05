// The microphone of one call. It is heard only while `isEnabled`, and stays open neither after the call nor after a
// capture that the call didn't outlast. When it is unplugged, the call takes any other, or the next one to come.
import { shallowReactive } from 'vue'
import { forgetNoMicrophone, tellNoMicrophone } from '#ui/calls/engine/softphone/noMicrophone.ts'
import { toError } from '#ui/foundation/checks.ts'
import { logger } from '#ui/foundation/logger.ts'

export const microphoneConstraints = (deviceId: string): MediaStreamConstraints => ({
  audio: deviceId ? { deviceId: { exact: deviceId } } : true,
  video: false,
})

/** Hands the call another track. */
type Replace = (track: MediaStreamTrack) => Promise<unknown>

/** What the call gets of a captured track. */
export interface Sound {
  readonly track: MediaStreamTrack
  /** Until then the call keeps what it has. */
  readonly isReady?: Promise<unknown>
  /** Frees what it has taken; the captured track is the microphone's to stop. */
  stop?(): void
}

interface Input extends Sound {
  /** Empty also for what stands in for an unplugged one. */
  readonly deviceId: string
  readonly captured: MediaStreamTrack
}

/** Nobody tells when another program lets a microphone go. */
const RETRY_MS = 3000

/** Those whose users aren't muted, and yet speak to nobody: the microphone has gone, and there is no other. */
export const lostMicrophones: Set<Microphone> = shallowReactive(new Set<Microphone>())

export class Microphone {
  /** Leads each captured track on its way to the call. */
  filter = (captured: MediaStreamTrack): Sound => ({ track: captured })
  /** Hears of each track that gets into the call. */
  onTrack: ((track: MediaStreamTrack) => void) | undefined
  readonly #replace: Replace
  #input: Input | undefined
  #isEnabled = true
  #isClosed = false
  /** One switch at a time, in the order of the wishes. */
  #switching: Promise<unknown> = Promise.resolve()
  #isWaiting = false
  #retry: ReturnType<typeof setTimeout> | undefined

  constructor(replace: Replace) {
    this.#replace = replace
  }

  set isEnabled(isEnabled: boolean) {
    this.#isEnabled = isEnabled
    if (this.#input) this.#input.track.enabled = isEnabled
    if (!isEnabled) lostMicrophones.delete(this)
    else if (this.#isWaiting) this.#replaceLost()
  }

  /**
   * One that is open already is kept.
   * @param deviceId empty for the system's own choice
   */
  async open(deviceId: string): Promise<MediaStream> {
    if (this.#input?.captured.readyState !== 'live') this.#use(await this.#capture(deviceId))
    return new MediaStream(this.#input ? [this.#input.track] : [])
  }

  /** The old microphone goes on until the new one is in the call, and stays when that fails. */
  switchTo(deviceId: string): void {
    this.#changeNext(async (old) => {
      if (deviceId !== old.deviceId || old.captured.readyState !== 'live')
        await this.#hand(await this.#capture(deviceId))
    })
  }

  /** The same microphone passes the filter once more. */
  filterAnew(): void {
    this.#changeNext((old) => this.#hand(this.#lead(old.captured, old.deviceId)))
  }

  #changeNext(change: (old: Input) => Promise<unknown>): void {
    this.#switching = this.#switching
      .then(() => this.#input && change(this.#input))
      .catch((error: unknown) => {
        if (!this.#isWaiting) logger.media.warn('Failed to switch the microphone', { error })
        if (this.#input?.captured.readyState === 'ended') this.#waitForAnother(toError(error))
      })
  }

  /** May come more than once. */
  close(): void {
    this.#isClosed = true
    const last = this.#input
    this.#input = undefined
    if (last) this.#stop(last)
    this.#endWait()
  }

  async #hand(input: Input): Promise<void> {
    try {
      await input.isReady
      // Silent until it is this microphone's own: a mute may come meanwhile.
      input.track.enabled = false
      await this.#replace(input.track)
    } catch (error) {
      this.#stop(input)
      throw error
    }
    this.#use(input)
  }

  #lead(captured: MediaStreamTrack, deviceId: string): Input {
    return { ...this.filter(captured), captured, deviceId }
  }

  #use(input: Input): void {
    if (this.#isClosed) {
      this.#stop(input)
      return
    }
    const old = this.#input
    this.#input = input
    input.track.enabled = this.#isEnabled
    if (old) this.#stop(old)
    input.captured.addEventListener('ended', this.#replaceLost)
    this.onTrack?.(input.track)
    if (input.captured.readyState !== 'live') {
      // It was unplugged on its way here, which nobody has heard.
      this.#replaceLost()
      return
    }
    this.#endWait()
    forgetNoMicrophone()
  }

  async #capture(deviceId: string): Promise<Input> {
    try {
      const stream = await navigator.mediaDevices.getUserMedia(microphoneConstraints(deviceId))
      const [track] = stream.getAudioTracks()
      if (track) return this.#lead(track, deviceId)
      throw new DOMException('No microphone', 'NotFoundError')
    } catch (error) {
      const isUnplugged = ['OverconstrainedError', 'NotFoundError'].includes(toError(error).name)
      if (deviceId && isUnplugged) return this.#capture('')
      throw error
    }
  }

  /** A track ends by itself when its microphone is unplugged. Whoever has chosen another since then has that. */
  readonly #replaceLost = () =>
    this.#changeNext(async ({ captured }) => {
      if (captured.readyState === 'ended') await this.#hand(await this.#capture(''))
    })

  #waitForAnother(error: Error): void {
    this.#isWaiting = true
    navigator.mediaDevices.addEventListener('devicechange', this.#replaceLost)
    clearTimeout(this.#retry)
    // Whoever has refused isn't asked again and again.
    if (error.name !== 'NotAllowedError') this.#retry = setTimeout(this.#replaceLost, RETRY_MS)
    if (!this.#isEnabled || lostMicrophones.has(this)) return
    lostMicrophones.add(this)
    void tellNoMicrophone(error)
  }

  #endWait(): void {
    if (!this.#isWaiting) return
    this.#isWaiting = false
    navigator.mediaDevices.removeEventListener('devicechange', this.#replaceLost)
    clearTimeout(this.#retry)
    lostMicrophones.delete(this)
    forgetNoMicrophone()
  }

  #stop(input: Input): void {
    if (input.captured !== this.#input?.captured) {
      // A browser can hold a closed connection for minutes, and with its track all that listens there.
      input.captured.removeEventListener('ended', this.#replaceLost)
      // First, whatever becomes of the filter.
      input.captured.stop()
    }
    input.stop?.()
  }
}
