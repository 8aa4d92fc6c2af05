// Watches over the link while somebody is signed in.
import { CvproxyHeartbeat } from '#ui/session/link/cvproxyHeartbeat.ts'
import { send } from '#ui/session/link/link.ts'
import { OfflineWatcher } from '#ui/session/link/offlineWatcher.ts'
import { engine } from '#ui/state/engines/engines.ts'

let onDead = (): void => undefined

export const heartbeat = new CvproxyHeartbeat({
  sendPing: () => send({ action: 'ping' }),
  isInCall: () => engine('callManager').callSessions.length > 0,
  secondsToCome: () => engine('voicemail').secondsToCome(),
  onTimeout: () => onDead(),
})
const offlineWatcher = new OfflineWatcher({ onOfflineTimeout: () => onDead() })

/** @param giveUp called when the link is dead although its socket looks open */
export function startKeepAlive(giveUp: () => void): void {
  onDead = giveUp
  heartbeat.start()
  offlineWatcher.start()
}

export function stopKeepAlive(): void {
  heartbeat.stop()
  offlineWatcher.stop()
}
