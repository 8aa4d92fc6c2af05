// Calls whose voice is gone for good. It has a way of its own, so that a call can outlive the connection to its SIP server, and
// be silent while that stands.
import type { SipSession } from '#ui/calls/engine/softphone/sipSession.ts'

/** Both sides would otherwise wait in silence. */
export function endWithVoice(sip: SipSession, end: () => void): void {
  const { connection } = sip
  const isOver = new AbortController()
  sip.emitter.on('terminated', () => isOver.abort())
  const listen = () => connection?.connectionState === 'failed' && end()
  connection?.addEventListener('connectionstatechange', listen, { signal: isOver.signal })
}
