// Answers the one question of ICE that a server with a public address is asked: from where did this packet come?
import { createHmac } from 'node:crypto'
import { crc32 } from 'node:zlib'

const BINDING_REQUEST = 0x0001
const BINDING_SUCCESS = 0x0101
const COOKIE = 0x2112a442
const HEADER_SIZE = 20
const Attribute = { INTEGRITY: 0x0008, XOR_MAPPED_ADDRESS: 0x0020, FINGERPRINT: 0x8028 } as const

/** Whether a packet is one of STUN. Several protocols share the socket, and the first byte tells them apart. */
export const isStun = (packet: Buffer): boolean => (packet[0] ?? 0xff) < 2

export const isBindingRequest = (packet: Buffer): boolean =>
  packet.length >= HEADER_SIZE && packet.readUInt16BE(0) === BINDING_REQUEST

export function answerBinding(
  request: Buffer,
  from: { address: string; port: number },
  password: string,
): Buffer {
  const mapped = Buffer.alloc(8)
  mapped.writeUInt8(1, 1)
  mapped.writeUInt16BE(from.port ^ (COOKIE >>> 16), 2)
  const address = Buffer.from(from.address.split('.').map(Number)).readUInt32BE()
  mapped.writeUInt32BE((address ^ COOKIE) >>> 0, 4)

  const header = Buffer.alloc(HEADER_SIZE)
  header.writeUInt16BE(BINDING_SUCCESS, 0)
  request.copy(header, 4, 4, HEADER_SIZE)
  let message = Buffer.concat([header, attribute(Attribute.XOR_MAPPED_ADDRESS, mapped)])
  // Both checksums cover a message whose length counts them already.
  const add = (type: number, size: number, sum: (message: Buffer) => Buffer) => {
    message.writeUInt16BE(message.length - HEADER_SIZE + 4 + size, 2)
    message = Buffer.concat([message, attribute(type, sum(message))])
  }
  add(Attribute.INTEGRITY, 20, (sofar) => createHmac('sha1', password).update(sofar).digest())
  add(Attribute.FINGERPRINT, 4, (sofar) => {
    const sum = Buffer.alloc(4)
    sum.writeUInt32BE((crc32(sofar) ^ 0x5354554e) >>> 0)
    return sum
  })
  return message
}

function attribute(type: number, value: Buffer): Buffer {
  const head = Buffer.alloc(4)
  head.writeUInt16BE(type, 0)
  head.writeUInt16BE(value.length, 2)
  return Buffer.concat([head, value])
}
