// Who may speak to the assistant server: programs of this computer that hold its token, and no web page.
import type { IncomingMessage } from 'node:http'

export interface Refusal {
  status: 401 | 403
  reason: 'forbidden' | 'unauthorized'
}

const LOOPBACK_ADDRESSES = ['127.0.0.1', '::1', '::ffff:127.0.0.1']

const originsOf = (port: number) =>
  ['localhost', '127.0.0.1'].flatMap((host) => [`http://${host}`, `http://${host}:${port}`])

/** @param verifyToken looks at the authorization; absent while nobody has to prove anything */
export function findRefusal(
  { socket, headers }: Pick<IncomingMessage, 'headers'> & { socket: { remoteAddress?: string | undefined } },
  port: number,
  verifyToken?: (authorization: string) => boolean,
): Refusal | undefined {
  const isFromHere = LOOPBACK_ADDRESSES.includes(socket.remoteAddress ?? '')
  if (!isFromHere || (headers.origin !== undefined && !originsOf(port).includes(headers.origin)))
    return { status: 403, reason: 'forbidden' }
  if (verifyToken && !verifyToken(headers.authorization ?? '')) return { status: 401, reason: 'unauthorized' }
  return undefined
}
