// The user's stay in a room, for as long as one link lasts: what the others send, and what the user sends.
import { Device, type types } from 'mediasoup-client'
import { textOrEmpty } from '#ui/foundation/checks.ts'
import { logger } from '#ui/foundation/logger.ts'
import { MEETING_SIP_PREFIX, RoomMethod, type RoomPeerData } from '#ui/meetings/media.wire.ts'
import {
  capabilitiesForRoom,
  capabilitiesFromRoom,
  parametersForRoom,
  parametersFromRoom,
} from '#ui/meetings/engine/room/formats.ts'
import type { Signalling } from '#ui/meetings/engine/room/signalling.ts'
import type {
  RoomConsumer,
  RoomNotices,
  RoomOrders,
  RoomPeer,
  RoomRequests,
  VideoProfile,
} from '#ui/meetings/room.wire.ts'

/** Of the three layers, smallest first. */
const MAX_BITRATES = [100_000, 300_000, 1_500_000]

export interface VisitOptions {
  /** The participant's uuid. */
  readonly name: string
  readonly appData: RoomPeerData
  readonly iceServers: RTCIceServer[]
  /** What is shared here. */
  readonly source: RoomConsumer['appData']['source']
  /** Of what the others send. */
  readonly profile: VideoProfile
}

export interface VisitListener {
  /** Whether a peer's stream is to come right now. */
  isWanted(peerName: string): boolean
  came(peerName: string, data: RoomPeerData): void
  went(peerName: string): void
  /** Once it has come, when its sender pauses or goes on, and with null once it has ended. */
  streamed(peerName: string, stream: MediaStream | null, isPaused: boolean): void
  /** The media find no way any more. */
  failed(): void
}

/** What the user sends. After the end of the visit nothing happens to it any more. */
export interface Sent {
  replaceTrack(track: MediaStreamTrack): Promise<void>
  setPaused(isPaused: boolean): void
  close(): void
}

interface Incoming {
  readonly record: RoomConsumer
  isPaused: boolean
  /** From the first time on that it was wanted: each stream makes the connection larger. */
  isReceived?: boolean
  /** As the room knows it; undefined until it does. */
  isFlowing?: boolean
  consumer?: types.Consumer
  stream?: MediaStream
}

/** Unique in the whole room. */
const newId = () => 10_000_000 + Math.floor(Math.random() * 90_000_000)

export class Visit {
  readonly #signalling: Signalling
  readonly #options: VisitOptions
  readonly #listener: VisitListener
  /** By name: who is in the room. */
  readonly people = new Set<string>()
  readonly #incoming = new Map<number, Incoming>()
  readonly #transports: types.Transport[] = []
  #device: Device | undefined
  #sending: types.Transport | undefined
  #receiving: Promise<types.Transport> | undefined
  #isOver = false

  constructor(signalling: Signalling, options: VisitOptions, listener: VisitListener) {
    this.#signalling = signalling
    this.#options = options
    this.#listener = listener
  }

  get isOver(): boolean {
    return this.#isOver
  }

  get canSend(): boolean {
    return this.#device?.canProduce('video') ?? false
  }

  async enter(): Promise<void> {
    const { name: peerName, appData, source } = this.#options
    const [device, { rtpCapabilities }] = await Promise.all([Device.factory(), this.#ask('queryRoom', {})])
    await device.load({ routerRtpCapabilities: capabilitiesFromRoom(rtpCapabilities) })
    this.#device = device
    const { peers } = await this.#ask('join', {
      peerName,
      rtpCapabilities: capabilitiesForRoom(device.recvRtpCapabilities),
      appData,
    })
    const media = source === 'screen' ? 'SEND_SCREEN' : 'SEND_MIC_WEBCAM'
    this.#receiving = this.#open(device, 'recv', { media: 'RECV' })
    const sending = this.#open(device, 'send', { media })
    for (const peer of peers) this.#meet(peer)
    ;[this.#sending] = await Promise.all([sending, this.#receiving])
  }

  async send(track: MediaStreamTrack, { hasLayers }: { hasLayers: boolean }): Promise<Sent> {
    if (!this.#sending) throw new Error('There is no way into the room')
    const encodings = MAX_BITRATES.map((maxBitrate, at) => ({
      maxBitrate,
      scaleResolutionDownBy: 4 / 2 ** at,
    }))
    const producer = await this.#sending.produce({
      track,
      // Whoever has opened it closes it.
      stopTracks: false,
      disableTrackOnPause: false,
      zeroRtpOnPause: true,
      ...(hasLayers && { encodings }),
    })
    const id = Number(producer.id)
    return {
      replaceTrack: (next) => producer.replaceTrack({ track: next }),
      setPaused: (isPaused) => {
        if (isPaused) producer.pause()
        else producer.resume()
        this.#order(isPaused ? 'pauseProducer' : 'resumeProducer', { id })
      },
      close: () => {
        if (producer.closed) return
        producer.close()
        this.#order('closeProducer', { id })
      },
    }
  }

  /** Streams come, and stop coming, as is wanted now. */
  updateWanted(): void {
    for (const [id, incoming] of this.#incoming) {
      const isWanted = this.#listener.isWanted(incoming.record.peerName)
      if (isWanted && !incoming.isReceived) void this.#receive(incoming)
      if (incoming.isFlowing === undefined || incoming.isFlowing === isWanted) continue
      incoming.isFlowing = isWanted
      this.#order(isWanted ? 'resumeConsumer' : 'pauseConsumer', { id })
    }
  }

  /** All that is known of both connections; of the receiving one only what tells of streams. */
  async getStatistics(): Promise<RTCStats[]> {
    const [sent, received] = await Promise.all([
      this.#sending?.getStats(),
      this.#receiving?.then((transport) => transport.getStats()),
    ])
    const all = (report?: RTCStatsReport) => [...((report?.values() ?? []) as Iterable<RTCStats>)]
    return [...all(sent), ...all(received).filter(({ type }) => type.endsWith('inbound-rtp'))]
  }

  readonly takers: { [Name in keyof RoomNotices]?: (notice: RoomNotices[Name]) => void } = {
    newPeer: (peer) => this.#meet(peer),
    peerClosed: ({ name }) => {
      for (const [id, { record }] of this.#incoming) if (record.peerName === name) this.#end(id)
      if (this.people.delete(name)) this.#listener.went(name)
    },
    newConsumer: (consumer) => this.#note(consumer),
    consumerClosed: ({ id }) => this.#end(id),
    consumerPaused: ({ id }) => this.#pause(id, true),
    consumerResumed: ({ id }) => this.#pause(id, false),
  }

  /** Says good-bye, if there is still a link. */
  leave(): void {
    this.#order('leave', {})
    this.end()
  }

  end(): void {
    if (this.#isOver) return
    this.#isOver = true
    for (const transport of this.#transports) transport.close()
    for (const id of this.#incoming.keys()) this.#end(id)
  }

  async #ask<Name extends keyof RoomRequests>(
    method: Name,
    data: RoomRequests[Name][0],
  ): Promise<RoomRequests[Name][1]> {
    const target = method === 'queryRoom' || method === 'join' ? 'room' : 'peer'
    // Or it would go out on the next link.
    this.#checkIsOn()
    const answer = await this.#signalling.ask(RoomMethod.REQUEST, { method, target, ...data })
    this.#checkIsOn()
    return answer as RoomRequests[Name][1]
  }

  #checkIsOn(): void {
    if (this.#isOver) throw new Error('The room was left')
  }

  #order<Name extends keyof RoomOrders>(method: Name, data: RoomOrders[Name]): void {
    if (this.#isOver) return
    const order = { method, target: 'peer', notification: true, ...data }
    this.#signalling.ask(RoomMethod.NOTIFICATION, order).catch(() => {})
  }

  async #open(device: Device, direction: 'send' | 'recv', appData: object): Promise<types.Transport> {
    const id = newId()
    const { iceParameters, iceCandidates, dtlsParameters } = await this.#ask('createTransport', {
      id,
      direction,
      appData,
    })
    const options = {
      id: String(id),
      iceParameters,
      iceCandidates: iceCandidates.map((candidate) => ({ ...candidate, address: candidate.ip })),
      dtlsParameters: dtlsParameters as types.DtlsParameters,
      iceServers: this.#options.iceServers,
    }
    const transport =
      direction === 'send' ? device.createSendTransport(options) : device.createRecvTransport(options)
    this.#transports.push(transport)
    transport.on('connect', ({ dtlsParameters: own }, connected) => {
      this.#order('updateTransport', { id, dtlsParameters: { role: 'client', ...own } })
      connected()
    })
    transport.on('connectionstatechange', (state) => {
      if (state === 'failed') this.#listener.failed()
    })
    transport.on('produce', ({ rtpParameters }, produced, failed) => {
      const producerId = newId()
      this.#ask('createProducer', {
        id: producerId,
        kind: 'video',
        transportId: id,
        rtpParameters: parametersForRoom(rtpParameters),
        paused: false,
        appData: { source: this.#options.source },
      }).then(() => produced({ id: String(producerId) }), failed)
    })
    return transport
  }

  #meet({ name, appData, consumers }: RoomPeer): void {
    const displayName = textOrEmpty(appData.displayName)
    // The meeting's own mixer is nobody.
    if (displayName.startsWith(MEETING_SIP_PREFIX)) return
    this.people.add(name)
    this.#listener.came(name, { ...appData, displayName })
    for (const consumer of consumers) this.#note({ ...consumer, peerName: name })
  }

  #note(record: RoomConsumer): void {
    if (!this.people.has(record.peerName)) return
    this.#incoming.set(record.id, { record, isPaused: record.paused })
    this.updateWanted()
  }

  async #receive(incoming: Incoming): Promise<void> {
    if (!this.#receiving) return
    incoming.isReceived = true
    const { id, peerName, kind, rtpParameters } = incoming.record
    const isGone = () => this.#incoming.get(id) !== incoming
    try {
      const transport = await this.#receiving
      const consumer = await transport.consume({
        id: String(id),
        producerId: String(id),
        kind,
        rtpParameters: parametersFromRoom(rtpParameters, String(id)),
      })
      if (isGone()) {
        consumer.close()
        return
      }
      incoming.consumer = consumer
      const isWanted = this.#listener.isWanted(peerName)
      await this.#ask('enableConsumer', {
        id,
        transportId: Number(transport.id),
        paused: !isWanted,
        preferredProfile: this.#options.profile,
      })
      if (isGone()) return
      incoming.isFlowing = isWanted
      incoming.stream = new MediaStream([consumer.track])
      this.#listener.streamed(peerName, incoming.stream, incoming.isPaused)
      this.updateWanted()
    } catch (error) {
      if (!isGone())
        logger.media.error('unexpected error while receiving a new Consumer', { error: String(error) })
    }
  }

  #pause(id: number, isPaused: boolean): void {
    const incoming = this.#incoming.get(id)
    if (!incoming) return
    incoming.isPaused = isPaused
    if (incoming.stream) this.#listener.streamed(incoming.record.peerName, incoming.stream, isPaused)
  }

  #end(id: number): void {
    const incoming = this.#incoming.get(id)
    if (!incoming) return
    this.#incoming.delete(id)
    incoming.consumer?.close()
    if (incoming.stream) this.#listener.streamed(incoming.record.peerName, null, false)
  }
}
