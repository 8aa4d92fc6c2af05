// One client's media in one direction: a UDP port that the client finds by ICE and encrypts by DTLS. No other file of
// the rooms knows the WebRTC library.
import { randomBytes } from 'node:crypto'
import { createSocket, type Socket } from 'node:dgram'
import { once } from 'node:events'
import type { RTCDtlsTransport, RTCIceTransport, RtcpPacket } from 'werift'
import type { RoomDtlsParameters, RoomTransport } from '#ui/meetings/room.wire.ts'
import { loadWebRtc, ownAddress, type Werift } from '#sandbox/server/webRtc.ts'
import { VIDEO_PAYLOAD_TYPE } from './codec.ts'
import { answerBinding, isBindingRequest, isStun } from './stun.ts'

export interface RtpFrame {
  ssrc: number
  sequenceNumber: number
  timestamp: number
  marker: boolean
}

export interface RtpReceived extends RtpFrame {
  payload: Buffer
  extensions: readonly { id: number; payload: Buffer }[]
}

/** How a stream has arrived since the last report. */
export interface StreamReport {
  ssrc: number
  fractionLost: number
  packetsLost: number
  highestSequence: number
  jitter: number
  /** The middle of the sender's last time stamp, and how long ago it came, in 65,536ths of a second. */
  lsr: number
  dlsr: number
}

/** What the network does to all media; tests make it worse. */
export interface Network {
  /** The share of packets that get lost. */
  loss: number
}

interface TransportListener {
  /** Called when the client can receive. */
  opened?(): void
  received?(packet: RtpReceived): void
  /** Called with the time of the client's own clock, from its reports. */
  clockCame?(ssrc: number, lsr: number): void
  /** Called when the client has lost so much of this stream that it needs a whole picture. */
  needsKeyFrame?(ssrc: number): void
}

/** In bits a second: more than a camera's three layers or a screen take. */
const BANDWIDTH = 5_000_000
const BANDWIDTH_EXPONENT = 6
const SERVER_SSRC = 1

export class MediaTransport {
  readonly address: RoomTransport
  readonly #werift: Werift
  readonly #dtls: RTCDtlsTransport
  readonly #socket: Socket
  readonly #network: Network
  #isClosed = false

  /** Loads the library and makes a certificate. That takes half a second, which can pass before somebody needs it. */
  static async prepare() {
    const werift = await loadWebRtc()
    return { werift, certificate: await werift.RTCDtlsTransport.SetupCertificate() }
  }

  static async open(listener: TransportListener, network: Network): Promise<MediaTransport> {
    const { werift, certificate } = await MediaTransport.prepare()
    const socket = createSocket('udp4')
    socket.bind(0, ownAddress())
    await once(socket, 'listening')
    return new MediaTransport({ werift, certificate, socket, listener, network })
  }

  private constructor({
    werift,
    certificate,
    socket,
    listener,
    network,
  }: {
    werift: Werift
    certificate: Awaited<ReturnType<Werift['RTCDtlsTransport']['SetupCertificate']>>
    socket: Socket
    listener: TransportListener
    network: Network
  }) {
    this.#werift = werift
    this.#socket = socket
    this.#network = network
    const password = randomBytes(12).toString('hex')
    let client: { address: string; port: number } | undefined
    const data = new werift.Event<[Buffer]>()
    socket.on('message', (packet, from) => {
      if (!isStun(packet)) data.execute(packet)
      else if (isBindingRequest(packet)) {
        client = from
        this.#send(answerBinding(packet, from, password), from)
      }
    })
    // These are the functions that the library wants of an ICE transport. Its own can't be told to stay on one port.
    const send = (packet: Buffer) => {
      this.#send(packet, client)
      return Promise.resolve()
    }
    const connection = { onData: data, send }
    const ice = { role: 'controlling', connection, stop: () => Promise.resolve() }
    this.#dtls = new werift.RTCDtlsTransport({}, ice as unknown as RTCIceTransport, certificate, [7, 1])
    this.#dtls.role = 'server'
    this.#dtls.onStateChange.subscribe((state) => {
      if (state === 'connected') listener.opened?.()
    })
    this.#dtls.onRtp.subscribe(({ header, payload }) => {
      if (Math.random() >= network.loss) listener.received?.({ ...pick(header), payload })
    })
    this.#dtls.onRtcp.subscribe((packet) => tell(listener, packet))

    const { address: ip, port } = socket.address()
    this.address = {
      iceParameters: { usernameFragment: randomBytes(4).toString('hex'), password, iceLite: true },
      iceCandidates: [{ foundation: 'udp', priority: 1, ip, protocol: 'udp', port, type: 'host' }],
      dtlsParameters: { role: 'server', fingerprints: certificate.getFingerprints() },
    }
  }

  get isOpen(): boolean {
    return this.#dtls.state === 'connected' && !this.#isClosed
  }

  connect({ fingerprints }: Pick<RoomDtlsParameters, 'fingerprints'>): void {
    const { RTCDtlsFingerprint, RTCDtlsParameters } = this.#werift
    const known = fingerprints.map(({ algorithm, value }) => new RTCDtlsFingerprint(algorithm, value))
    this.#dtls.setRemoteParams(new RTCDtlsParameters(known, 'client'))
    // For a client that leaves in the middle of the handshake, the transport just never opens.
    this.#dtls.start().catch(() => undefined)
  }

  sendVideo(frame: RtpFrame, payload: Buffer): void {
    if (Math.random() < this.#network.loss) return
    const header = new this.#werift.RtpHeader({ ...frame, payloadType: VIDEO_PAYLOAD_TYPE })
    this.#dtls.sendRtp(payload, header).catch(() => undefined)
  }

  askKeyFrame(ssrc: number): void {
    const { PictureLossIndication, RtcpPayloadSpecificFeedback } = this.#werift
    const feedback = new PictureLossIndication({ senderSsrc: SERVER_SSRC, mediaSsrc: ssrc })
    this.#tell([new RtcpPayloadSpecificFeedback({ feedback })])
  }

  /** Tells the client how its streams arrive, and that there is room for more. */
  report(streams: readonly StreamReport[]): void {
    if (streams.length === 0) return
    const { ReceiverEstimatedMaxBitrate, RtcpPayloadSpecificFeedback, RtcpReceiverInfo, RtcpRrPacket } =
      this.#werift
    const reports = streams.map((stream) => new RtcpReceiverInfo(stream))
    const feedback = new ReceiverEstimatedMaxBitrate({
      senderSsrc: SERVER_SSRC,
      mediaSsrc: 0,
      ssrcNum: streams.length,
      ssrcFeedbacks: streams.map(({ ssrc }) => ssrc),
      brExp: BANDWIDTH_EXPONENT,
      brMantissa: BANDWIDTH >> BANDWIDTH_EXPONENT,
    })
    this.#tell([
      new RtcpRrPacket({ ssrc: SERVER_SSRC, reports }),
      new RtcpPayloadSpecificFeedback({ feedback }),
    ])
  }

  close(): void {
    if (this.#isClosed) return
    this.#isClosed = true
    this.#socket.close()
  }

  #tell(packets: RtcpPacket[]): void {
    this.#dtls.sendRtcp(packets).catch(() => undefined)
  }

  #send(packet: Buffer, to: { address: string; port: number } | undefined): void {
    if (to && !this.#isClosed) this.#socket.send(packet, to.port, to.address)
  }
}

const pick = ({ ssrc, sequenceNumber, timestamp, marker, extensions }: Omit<RtpReceived, 'payload'>) => ({
  ssrc,
  sequenceNumber,
  timestamp,
  marker,
  extensions,
})

function tell(listener: TransportListener, packet: RtcpPacket): void {
  if ('senderInfo' in packet) {
    const { ntpTimestamp } = packet.senderInfo
    listener.clockCame?.(packet.ssrc, Number((ntpTimestamp >> 16n) & 0xffffffffn))
  } else if (
    'feedback' in packet &&
    'mediaSsrc' in packet.feedback &&
    packet.type === 206 &&
    packet.feedback.mediaSsrc
  )
    listener.needsKeyFrame?.(packet.feedback.mediaSsrc)
}
