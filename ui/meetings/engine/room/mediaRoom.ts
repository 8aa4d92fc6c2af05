// One of a meeting's two rooms: one carries the cameras, the other the shared screens. It is entered anew after each lost
// link.
import { watch } from 'vue'
import { AppInfo } from '#ui/about/engine/appInfo.ts'
import { hasForm } from '#ui/foundation/forms.ts'
import { Globals } from '#ui/foundation/globals.ts'
import { logger } from '#ui/foundation/logger.ts'
import { notices } from '#ui/meetings/engine/room/forms.ts'
import { RoomSilence, Signalling } from '#ui/meetings/engine/room/signalling.ts'
import { Visit, type Sent, type VisitListener, type VisitOptions } from '#ui/meetings/engine/room/visit.ts'
import type { JoinedMeeting } from '#ui/meetings/engine/session/joinedMeeting.ts'
import { AudioStates, useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import { RoomMethod } from '#ui/meetings/media.wire.ts'
import type { RoomNotices, RoomOrders } from '#ui/meetings/room.wire.ts'
import { pinia } from '#ui/state/pinia.ts'

/** By method: who handles the notices of the room that aren't about the media. */
type RoomTakers = { [Name in keyof RoomNotices]?: (notice: RoomNotices[Name]) => void }

/**
 * Why a room closes to somebody whom it doesn't know any more: the meeting is over, they were taken out of it, or they have
 * come with another device, and a room takes each person once.
 */
export const NOT_ADMITTED = 'not admitted'

export interface RoomListener extends Omit<VisitListener, 'failed'> {
  /** The user is in the room, and can send. */
  entered(): void
  /** The link is lost, and with it all that was sent and received. The people stay until the next visit. */
  lost(): void
  /**
   * The room is closed for good, other than by `leave`. The reason is the server's, `NOT_ADMITTED`, or empty after a
   * failure.
   */
  closed(reason: string): void
  readonly takers: RoomTakers
}

export class MediaRoom {
  readonly #signalling: Signalling
  readonly #listener: RoomListener
  readonly #options: VisitOptions
  /** The people of whom the listener was told that they came. */
  readonly #people = new Set<string>()
  readonly #stopFollowingSound: () => void
  #visit: Visit | undefined
  #isNotAdmitted = false

  /** @param address of the room, from the data of the joined meeting */
  constructor(
    address: string,
    { data, displayName, iceServers }: JoinedMeeting,
    options: Pick<VisitOptions, 'source' | 'profile'>,
    listener: RoomListener,
  ) {
    const { browserName, browserVersion } = new AppInfo()
    const device = {
      flag: `${browserName} ${browserVersion}`,
      name: 'webapp',
      version: Globals.VARNOK_WEB_VERSION,
    }
    this.#options = { ...options, name: data.uuid, appData: { displayName, device }, iceServers }
    this.#listener = listener
    // The server expects the "&" behind the "?".
    this.#signalling = new Signalling(`${address}?&roomId=${data.id}&peerName=${data.uuid}`, {
      opened: () => void this.#enter(),
      lost: () => {
        this.#visit?.end()
        listener.lost()
      },
      closed: () => {
        this.#isNotAdmitted = true
        this.#close(NOT_ADMITTED)
      },
      told: (notice) => this.#take(notice),
    })
    // A user who was replaced by another device and joins the sound here again needs the room, too: it tells who records,
    // and who mutes them.
    const ownSide = useOwnSideStore(pinia)
    this.#stopFollowingSound = watch(
      () => ownSide.audioState === AudioStates.AudioJoinSuccess,
      (isHeard) => isHeard && this.#isNotAdmitted && this.#comeBack(),
      { flush: 'sync' },
    )
  }

  /** False on a device without a codec that the room knows. */
  get canSend(): boolean {
    return this.#visit?.canSend ?? false
  }

  /** Sends a picture until it is closed or the link is lost. */
  async send(track: MediaStreamTrack, options: { hasLayers: boolean }): Promise<Sent> {
    if (!this.#visit) throw new Error('The room is not open')
    return this.#visit.send(track, options)
  }

  /** To be called when the listener wants the streams of other people than before. */
  updateWanted(): void {
    this.#visit?.updateWanted()
  }

  /** Sends an order that isn't about the media. Rejects when it can't be sent. */
  async tell<Name extends keyof RoomOrders>(method: Name, data: RoomOrders[Name]): Promise<void> {
    await this.#signalling.ask(RoomMethod.NOTIFICATION, { method, target: 'peer', ...data })
  }

  async getStatistics(): Promise<RTCStats[] | undefined> {
    return this.#visit?.getStatistics()
  }

  /** Leaves the room. The listener is told nothing after this. */
  leave(): void {
    this.#stopFollowingSound()
    this.#visit?.leave()
    this.#signalling.close()
  }

  #comeBack(): void {
    this.#isNotAdmitted = false
    this.#signalling.renew()
  }

  async #enter(): Promise<void> {
    const listener = this.#listener
    const visit = new Visit(this.#signalling, this.#options, {
      isWanted: (name) => listener.isWanted(name),
      came: (name, data) => {
        this.#people.add(name)
        listener.came(name, data)
      },
      went: (name) => this.#forget(name),
      sends: (name, isSending) => listener.sends?.(name, isSending),
      streamed: (name, stream, isPaused) => listener.streamed(name, stream, isPaused),
      failed: () => this.#signalling.renew(),
    })
    this.#visit = visit
    try {
      await visit.enter()
      for (const name of this.#people) if (!visit.people.has(name)) this.#forget(name)
      listener.entered()
    } catch (error) {
      // If the link was lost, the next one begins another visit.
      if (visit.isOver) return
      logger.media.error('The room could not be entered', { error: String(error) })
      if (error instanceof RoomSilence) this.#signalling.renew()
      else this.#close('')
    }
  }

  #forget(name: string): void {
    this.#people.delete(name)
    this.#listener.went(name)
  }

  #take({ method, ...notice }: { method: string }): void {
    const form = Object.hasOwn(notices, method) && notices[method as keyof RoomNotices]
    if (!form || !hasForm(notice, form)) {
      logger.media.info(form ? 'A notice lacks what its name says' : 'A notice has an unknown name', {
        method,
      })
      return
    }
    if (method === 'closed') {
      this.#close((notice as unknown as RoomNotices['closed']).appData.reason ?? '')
      return
    }
    for (const takers of [this.#visit?.takers, this.#listener.takers]) {
      const take = takers?.[method as keyof RoomTakers] as ((notice: object) => void) | undefined
      take?.(notice)
    }
  }

  #close(reason: string): void {
    this.#visit?.end()
    this.#signalling.close()
    for (const name of this.#people) this.#forget(name)
    this.#listener.closed(reason)
  }
}
