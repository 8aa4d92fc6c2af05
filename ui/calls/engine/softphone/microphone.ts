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

export class Microphone {
  readonly #replace: Replace
  #track: MediaStreamTrack | undefined
  #deviceId = ''
  #isEnabled = true
  #isClosed = false
  /** One switch at a time, in the order of the wishes. */
  #switching: Promise<unknown> = Promise.resolve()

  constructor(replace: Replace) {
    this.#replace = replace
  }

  set isEnabled(isEnabled: boolean) {
    this.#isEnabled = isEnabled
    if (this.#track) this.#track.enabled = isEnabled
  }

  /**
   * One that is open already is kept.
   * @param deviceId empty for the system's own choice
   */
  async open(deviceId: string): Promise<MediaStream> {
    if (this.#track?.readyState !== 'live') this.#use(await this.#capture(deviceId), deviceId)
    return new MediaStream(this.#track ? [this.#track] : [])
  }

  /** The old microphone goes on until the new one is in the call, and stays when that fails. */
  switchTo(deviceId: string): void {
    this.#switching = this.#switching
      .then(() => this.#switch(deviceId))
      .catch((error: unknown) => logger.media.warn('Failed to switch the microphone', { error }))
  }

  close(): void {
    this.#isClosed = true
    this.#track?.stop()
  }

  async #switch(deviceId: string): Promise<void> {
    const old = this.#track
    if (!old || this.#isClosed || (deviceId === this.#deviceId && old.readyState === 'live')) return
    const track = await this.#capture(deviceId)
    // Silent until it is this microphone's own: a mute may come meanwhile.
    track.enabled = false
    try {
      await this.#replace(track)
    } catch (error) {
      track.stop()
      throw error
    }
    old.stop()
    this.#use(track, deviceId)
  }

  #use(track: MediaStreamTrack, deviceId: string): void {
    this.#track = track
    this.#deviceId = deviceId
    track.enabled = this.#isEnabled
    // It ends by itself when it is unplugged.
    track.addEventListener('ended', () => this.switchTo(''))
    if (this.#isClosed) track.stop()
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
}
