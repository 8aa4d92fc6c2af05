// The microphone of one call. It is heard only while `isEnabled`, and stays open neither after the call nor after a
// capture that the call didn't outlast.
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
  readonly deviceId: string
  readonly captured: MediaStreamTrack
}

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

  constructor(replace: Replace) {
    this.#replace = replace
  }

  set isEnabled(isEnabled: boolean) {
    this.#isEnabled = isEnabled
    if (this.#input) this.#input.track.enabled = isEnabled
  }

  /**
   * One that is open already is kept.
   * @param deviceId empty for the system's own choice
   */
  async open(deviceId: string): Promise<MediaStream> {
    if (this.#input?.captured.readyState !== 'live')
      this.#use(this.#lead(await this.#capture(deviceId), deviceId))
    return new MediaStream(this.#input ? [this.#input.track] : [])
  }

  /** The old microphone goes on until the new one is in the call, and stays when that fails. */
  switchTo(deviceId: string): void {
    this.#changeNext(async (old) => {
      if (deviceId !== old.deviceId || old.captured.readyState !== 'live')
        await this.#hand(this.#lead(await this.#capture(deviceId), deviceId))
    })
  }

  /** The same microphone passes the filter once more. */
  filterAnew(): void {
    this.#changeNext((old) => this.#hand(this.#lead(old.captured, old.deviceId)))
  }

  #changeNext(change: (old: Input) => Promise<unknown>): void {
    this.#switching = this.#switching
      .then(() => this.#input && change(this.#input))
      .catch((error: unknown) => logger.media.warn('Failed to switch the microphone', { error }))
  }

  /** May come more than once. */
  close(): void {
    this.#isClosed = true
    const last = this.#input
    this.#input = undefined
    if (last) this.#stop(last)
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
    input.captured.addEventListener('ended', this.#replaceUnplugged)
    this.onTrack?.(input.track)
  }

  async #capture(deviceId: string): Promise<MediaStreamTrack> {
    try {
      const stream = await navigator.mediaDevices.getUserMedia(microphoneConstraints(deviceId))
      const [track] = stream.getAudioTracks()
      if (track) return track
      throw new DOMException('No microphone', 'NotFoundError')
    } catch (error) {
      const isUnplugged = ['OverconstrainedError', 'NotFoundError'].includes(toError(error).name)
      if (deviceId && isUnplugged) return this.#capture('')
      throw error
    }
  }

  /** A track ends by itself when its microphone is unplugged. */
  readonly #replaceUnplugged = () => this.switchTo('')

  #stop(input: Input): void {
    if (input.captured !== this.#input?.captured) {
      // A browser can hold a closed connection for minutes, and with its track all that listens there.
      input.captured.removeEventListener('ended', this.#replaceUnplugged)
      // First, whatever becomes of the filter.
      input.captured.stop()
    }
    input.stop?.()
  }
}
