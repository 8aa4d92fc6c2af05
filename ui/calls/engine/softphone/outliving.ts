// Which calls go on without the connection to their SIP server: their voice has a way of its own.
import type { SipSession } from '#ui/calls/engine/softphone/sipSession.ts'

/** @param end gets the others at once, and each of these when its voice has gone as well */
export function outlive(sips: readonly SipSession[], end: (sips: SipSession[]) => void): void {
  end(sips.filter(({ isCarried }) => !isCarried))
  for (const sip of sips) {
    const { connection } = sip
    if (!sip.isCarried || !connection) continue
    const isOver = new AbortController()
    sip.emitter.on('terminated', () => isOver.abort())
    const listen = () => connection.connectionState === 'failed' && end([sip])
    connection.addEventListener('connectionstatechange', listen, { signal: isOver.signal })
  }
}
