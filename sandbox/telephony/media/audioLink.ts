// The sandbox's end of a softphone's audio, over WebRTC. Every leg's audio ends here, so that a transfer or a
// conference changes only what is sent, and no phone has to negotiate again.
import type { RTCPeerConnection } from 'werift'
import { loadWebRtc, ownAddress, type Werift } from '#sandbox/server/webRtc.ts'
import { fromMuLaw, toMuLaw } from './sound.ts'

/** Frames that came in a burst wait for their turn; more than these would be heard as a delay. */
const MOST_WAITING_FRAMES = 8
/** After so many beats, the link drops the frames that have waited all the time: they would only delay the sound. */
const BEATS_BETWEEN_CLEARINGS = 50

export class AudioLink {
  readonly #werift: Werift
  readonly #isServer: boolean
  readonly #peer: RTCPeerConnection
  readonly #received: Int16Array[] = []
  #beats = 0
  /** How few frames have waited at any beat since the last clearing. */
  #fewestWaiting = Infinity
  // The link counts its packets itself, whoever speaks: a receiver drops those whose numbers jump.
  #sequenceNumber = 0
  #timestamp = 0

  /**
   * @param isServer a server only answers the checks of ICE, so it looks no name up and sends to nobody who hasn't
   *   sent to it. One of two ends has to do the checks.
   */
  static async open(isServer = true): Promise<AudioLink> {
    return new AudioLink(await loadWebRtc(), isServer)
  }

  private constructor(werift: Werift, isServer: boolean) {
    const address = ownAddress()
    this.#werift = werift
    this.#isServer = isServer
    this.#peer = new werift.RTCPeerConnection({
      codecs: { audio: [werift.usePCMU()], video: [] },
      iceServers: [],
      iceLite: isServer,
      // The link has a single address, and is bound to it: with several, an answer may leave from another than was
      // asked.
      iceUseIpv4: false,
      iceUseIpv6: false,
      iceAdditionalHostAddresses: [address],
      iceInterfaceAddresses: { udp4: address },
    })
    this.#peer.addTransceiver('audio', { direction: 'sendrecv' })
    this.#peer.onTrack.subscribe((track) =>
      track.onReceiveRtp.subscribe(({ payload }) => {
        if (this.#received.push(fromMuLaw(payload)) > MOST_WAITING_FRAMES) this.#received.shift()
      }),
    )
  }

  async offer(): Promise<string> {
    return this.#describe(await this.#peer.createOffer())
  }

  async answer(offer: string): Promise<string> {
    await this.#peer.setRemoteDescription({ type: 'offer', sdp: withoutNamedCandidates(offer) })
    return this.#describe(await this.#peer.createAnswer())
  }

  /** Whether an offer looks for another way through the network, as after a change of networks. */
  asksForNewWay(offer: string): boolean {
    return nameOfWay(offer) !== nameOfWay(this.#peer.remoteDescription?.sdp)
  }

  async findNewWay(offer: string): Promise<string> {
    const answer = await this.answer(offer)
    // The library starts only the first way by itself.
    for (const transport of this.#peer.iceTransports) transport.start().catch(() => undefined)
    return answer
  }

  /** The network between the two ends has changed: nothing comes through any more. */
  loseWay(): void {
    for (const { connection } of this.#peer.iceTransports) connection.close().catch(() => undefined)
  }

  async takeAnswer(answer: string): Promise<void> {
    await this.#peer.setRemoteDescription({ type: 'answer', sdp: withoutNamedCandidates(answer) })
  }

  /** Gives the next frame that has come. To be called at every beat. */
  receive(): Int16Array | undefined {
    const frame = this.#received.shift()
    this.#fewestWaiting = Math.min(this.#fewestWaiting, this.#received.length)
    if (++this.#beats % BEATS_BETWEEN_CLEARINGS === 0) {
      this.#received.splice(0, this.#fewestWaiting)
      this.#fewestWaiting = Infinity
    }
    return frame
  }

  send(frame: Int16Array): void {
    const { RtpHeader, RtpPacket } = this.#werift
    this.#sequenceNumber = (this.#sequenceNumber + 1) & 0xffff
    this.#timestamp = (this.#timestamp + frame.length) >>> 0
    const header = new RtpHeader({ sequenceNumber: this.#sequenceNumber, timestamp: this.#timestamp })
    const packet = new RtpPacket(header, Buffer.from(toMuLaw(frame)))
    // A packet that can't leave is lost, as packets are.
    this.#peer
      .getSenders()[0]
      ?.sendRtp(packet)
      .catch(() => undefined)
  }

  close(): void {
    this.#peer.close().catch(() => undefined)
  }

  async #describe(description: Parameters<RTCPeerConnection['setLocalDescription']>[0]): Promise<string> {
    // Left alone, the library asks a public STUN server even when it was given none.
    for (const transport of this.#peer.iceTransports) transport.connection.stunServer = undefined
    await this.#peer.setLocalDescription(description)
    const sdp = this.#peer.localDescription?.sdp ?? ''
    // The library doesn't say itself that this end only answers checks.
    return this.#isServer ? sdp.replace('t=0 0\r\n', '$&a=ice-lite\r\n') : sdp
  }
}

/** The name that an end has given to its way through the network. A new way has a new name. */
const nameOfWay = (sdp = '') => /^a=ice-ufrag:(\S+)/m.exec(sdp)?.[1]

/** A browser may hide its addresses behind names, which would be asked for on the whole local network. */
function withoutNamedCandidates(sdp: string): string {
  return sdp.replace(/^a=(candidate:.*\.local .*|end-of-candidates)\r\n/gm, '')
}
