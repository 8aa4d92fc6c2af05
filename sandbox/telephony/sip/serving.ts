// What every SIP server does with a phone's WebSocket: hands each message to the call that it belongs to.
import type { Line } from '#sandbox/server/line.ts'
import { loadWebRtc } from '#sandbox/server/webRtc.ts'
import { SipConnection } from './connection.ts'
import { SipMessage } from './message.ts'

interface SipServer {
  /** Takes a request that belongs to no call. */
  take: (request: SipMessage) => void
  /** Called when the phone has gone, before its calls hear of it. */
  closed?: () => void
}

export function serveSip(
  { log }: { log: (line: string) => void },
  line: Line,
  { take, closed }: SipServer,
): SipConnection {
  const connection = new SipConnection(line)
  // The WebRTC library is loaded here, so that the first call doesn't wait for it.
  void loadWebRtc()

  function takeMessage(message: SipMessage): void {
    const call = connection.calls.get(message.callId)
    if (call) call.take(message)
    else if (message.status || message.method === 'ACK') return
    else if (message.method === 'OPTIONS') connection.respond(message, 200)
    else if (message.header('To').includes(';tag=')) connection.respond(message, 481)
    else take(message)
  }

  line.onText((text) => {
    const message = new SipMessage(text)
    // With two empty lines a phone asks whether the connection is alive.
    if (text === '\r\n\r\n') line.send('\r\n', 'keep-alive')
    else if (message.isComplete) takeMessage(message)
    else log('A phone sent a frame that is no SIP message')
  })
  line.onClose(() => {
    closed?.()
    for (const call of connection.calls.values()) call.loseConnection()
  })
  return connection
}
