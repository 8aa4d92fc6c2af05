// A room in which cameras or shared screens are forwarded: its peers, and who receives whom.
import { ROOM_CLOSED_FOR_GOOD, type RoomPeerData } from '#ui/meetings/media.wire.ts'
import type { RoomNotices, RoomPeer as RoomPeerRecord } from '#ui/meetings/room.wire.ts'
import { Consumer } from './consumer.ts'
import type { Producer } from './producer.ts'

export interface RoomPeer {
  /** The participant's uuid. */
  readonly name: string
  /** What the others are told of the peer, as it is now. */
  describe(): RoomPeerData
  readonly producers: Map<number, Producer>
  readonly consumers: Map<number, Consumer>
  /** Tells the client something. Played people have no client: they hear nothing, and receive no pictures. */
  notify?<Name extends keyof RoomNotices>(method: Name, data: RoomNotices[Name]): void
  /** Ends its link with one of `media.wire.ts`'s codes. */
  close?(code: number): void
}

export class Room {
  readonly peers = new Map<string, RoomPeer>()

  tell<Name extends keyof RoomNotices>(method: Name, data: RoomNotices[Name], except?: RoomPeer): void {
    for (const peer of this.peers.values()) if (peer !== except) peer.notify?.(method, data)
  }

  /**
   * Lets a peer in, and gives those who are there already. Somebody who comes again takes the place of their earlier
   * link, which may be lost.
   */
  add(peer: RoomPeer): RoomPeerRecord[] {
    const old = this.peers.get(peer.name)
    if (old) this.remove(old)
    if (old !== peer) old?.close?.(ROOM_CLOSED_FOR_GOOD)
    const others = [...this.peers.values()].map((other) => ({
      name: other.name,
      appData: other.describe(),
      consumers: peer.notify
        ? [...other.producers.values()].map((producer) => new Consumer(producer, peer).record)
        : [],
    }))
    this.peers.set(peer.name, peer)
    this.tell('newPeer', { name: peer.name, appData: peer.describe(), consumers: [] }, peer)
    return others
  }

  remove(peer: RoomPeer): void {
    if (this.peers.get(peer.name) !== peer) return
    this.peers.delete(peer.name)
    for (const producer of peer.producers.values()) this.unpublish(producer)
    for (const consumer of peer.consumers.values()) consumer.close()
    this.tell('peerClosed', { name: peer.name })
  }

  publish(producer: Producer): void {
    producer.peer.producers.set(producer.id, producer)
    for (const peer of this.peers.values())
      if (peer !== producer.peer) peer.notify?.('newConsumer', new Consumer(producer, peer).record)
  }

  unpublish(producer: Producer): void {
    const { name: peerName, producers } = producer.peer
    producers.delete(producer.id)
    for (const consumer of producer.consumers) {
      consumer.close()
      consumer.peer.notify?.('consumerClosed', { id: consumer.id, peerName })
    }
  }
}
