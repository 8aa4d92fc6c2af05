// The page's one session with the PBX: its state, and every operation on it that the rest of the page calls. Each
// operation lives in the file of its job.
import { isDesktop } from '#ui/foundation/desktop.ts'
import { logger } from '#ui/foundation/logger.ts'
import { store } from '#ui/state/store.ts'
import { logoff } from '#ui/session/end/logout.ts'
import { endSession, handleLogout } from '#ui/session/end/sessionEnd.ts'
import { heartbeat } from '#ui/session/link/keepAlive.ts'
import { connectTo, disconnect, listenToLink, send } from '#ui/session/link/link.ts'
import { NetworkEvents, networkMonitor } from '#ui/session/link/networkMonitor.ts'
import { wasWebSessionTaken } from '#ui/session/link/webSession.ts'
import { buildWsUrl } from '#ui/foundation/signIn/hosts.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import * as agentRequests from '#ui/session/requests/agentRequests.ts'
import * as callCommands from '#ui/session/requests/callCommands.ts'
import * as callRequests from '#ui/session/requests/callRequests.ts'
import { initEventListeners } from '#ui/session/requests/commands.ts'
import { reload } from '#ui/session/requests/pbxData.ts'
import { handleResponse } from '#ui/session/routing/routing.ts'
import { session } from '#ui/state/session/session.ts'
import * as encryptedLogin from '#ui/session/handshake/encryptedLogin.ts'
import { registerProtocolHandlerForWeb } from '#ui/session/handshake/signInCompletion.ts'
import { setVarnokTypeAndEdition, updateClientName } from '#ui/session/handshake/webauth.ts'
import { SocketState } from '#ui/state/session/socket.ts'

/** Called right after `connectTo` has resolved. */
function setSocketEventHandlers(): void {
  listenToLink({
    onText: (text) => {
      heartbeat.notifyActivity()
      handleResponse(text)
      emitter.emit('recv-msg', text)
    },
    onLost: ({ code, reason, wasClean }) => {
      logger.cvproxy.warn('[CONN] DISCONNECTED', {
        code,
        reason: reason || '(none)',
        wasClean,
        timeSinceLastMessage: heartbeat.silentMs,
      })
      // Another tab that takes over makes the proxy close this one's link.
      if (!isDesktop) wasWebSessionTaken()
      handleLogout()
    },
  })
}

/** Opens a link to the server in use; rejects when that doesn't answer. */
async function connect(): Promise<void> {
  await connectTo(buildWsUrl(store.state.socket.serverIp))
  setSocketEventHandlers()
}

/** The computer has slept or was without a network, and nobody knows whether the link has survived that. */
function handlePowerResume(): void {
  // A login would wait half a minute for an answer that may be lost, so it is begun anew.
  if (store.state.socket.socketState === SocketState.AUTHORIZING) endSession()
  else heartbeat.probeNow()
}

export const CvproxyManager = Object.assign(session, {
  connectTo,
  setSocketEventHandlers,
  connect,
  disconnect,
  send,
  handleResponse,
  handleLogout,
  handlePowerResume,
  logoff,
  reload,
  setVarnokTypeAndEdition,
  updateClientName,
  ...encryptedLogin,
  ...callCommands,
  ...callRequests,
  ...agentRequests,
})

networkMonitor.emitter.on(NetworkEvents.ONLINE, handlePowerResume)
initEventListeners()
registerProtocolHandlerForWeb()
