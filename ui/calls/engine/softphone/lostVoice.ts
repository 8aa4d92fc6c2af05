// Calls whose voice has lost its way, as when the computer changes from Wi-Fi to a cable: another one is looked for. The voice
// doesn't go through the SIP server, so that a call can outlive the connection to that, and be silent while it stands.
import type { SipSession } from '#ui/calls/engine/softphone/sipSession.ts'

/** The browser has waited for about 5 s by then, and many a gap closes by itself. */
const GAP_MS = 2000
/** The SIP server, or the network, may have to come back first. */
const TRIES = 3
const TRY_MS = 5000

/** Changes once the other side has agreed to another way. */
const farEndOf = ({ remoteDescription }: RTCPeerConnection) =>
  /^a=ice-ufrag:(.*)/m.exec(remoteDescription?.sdp ?? '')?.[1]

/** Within the last 10 s. */
const isHeard = (connection: RTCPeerConnection) =>
  connection.getReceivers().some((receiver) => receiver.getSynchronizationSources().length > 0)

/** @param end is called when no way is found: both sides would otherwise wait in silence */
export function keepVoice(sip: SipSession, end: () => void): void {
  const { connection } = sip
  if (!connection) return
  let tries = 0
  let formerFarEnd: string | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  const wait = (ms: number, next: () => void) => {
    timer = setTimeout(() => {
      timer = undefined
      next()
    }, ms)
  }

  // A server that agrees to no other way may still answer on it, and go on talking to where nobody is.
  const isBack = () =>
    connection.connectionState === 'connected' &&
    (tries === 0 || farEndOf(connection) !== formerFarEnd || isHeard(connection))

  const look = () => {
    if (isBack()) tries = 0
    else if (tries === TRIES) end()
    else {
      tries++
      formerFarEnd = farEndOf(connection)
      ask()
    }
  }
  function ask(): void {
    wait(TRY_MS, look)
    sip.findNewWay()
  }

  const followState = () => {
    if (!timer && /disconnected|failed/.test(connection.connectionState)) wait(GAP_MS, look)
  }
  /** Where it knows several ways, the browser takes another by itself. The server may keep to the first until it is asked. */
  const followWay = () => {
    if (!timer) ask()
  }
  // At the beginning the browser still chooses.
  wait(GAP_MS, followState)

  const isOver = new AbortController()
  const { signal } = isOver
  connection.addEventListener('connectionstatechange', followState, { signal })
  const way = connection.getSenders()[0]?.transport?.iceTransport
  way?.addEventListener('selectedcandidatepairchange', followWay, { signal })
  sip.emitter.on('terminated', () => {
    isOver.abort()
    clearTimeout(timer)
  })
}
