// The one WebSocket to the PBX's client proxy: opening it, sending on it, giving it up.
import { JSONParser } from '#ui/chat/records/jsonParser.ts'
import { logger } from '#ui/foundation/logger.ts'
import { pageStorage } from '#ui/foundation/pageStorage.ts'
import { withoutPiledAccentsInJson } from '#ui/foundation/texts/piledAccents.ts'
import { commit, store } from '#ui/state/store.ts'
import type { ProxyRequest } from '#ui/session/cvproxy.wire.ts'
import { logRequest } from '#ui/session/link/requestLog.ts'
import { PROXY_TOKEN, TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'
import { SocketState } from '#ui/state/session/socket.ts'

interface LinkListener {
  onText: (text: string) => void
  /** Called when the link has ended although nobody here has asked for that. */
  onLost: (event: CloseEvent) => void
}

/** The link's socket. Events of any other socket are late ones, from a link that was given up. */
let socket: WebSocket | null = null

/** A socket that was opened while the sign-in is still being prepared. */
let ahead: WebSocket | null = null

/**
 * How long a socket that was opened ahead waits for its sign-in. Not every page that has a token signs in with it, and
 * nobody would notice the end of a socket that waits for long.
 */
const UNCLAIMED_MS = 10_000

/** Opens a socket while the page still loads, so that the sign-in needn't wait for it; `connectTo` takes it over. */
export function openAhead(url: string): void {
  let opened: WebSocket
  try {
    opened = ahead ??= new WebSocket(url)
  } catch {
    // The stored address isn't valid. The sign-in says so, once the page shows.
    return
  }
  setTimeout(() => {
    if (ahead !== opened) return
    ahead = null
    opened.close()
  }, UNCLAIMED_MS)
}

/** The socket that was opened ahead, unless it leads elsewhere or has ended. */
function takeAhead(url: string): WebSocket | null {
  const opened = ahead
  ahead = null
  if (opened?.url === url && opened.readyState <= WebSocket.OPEN) return opened
  opened?.close()
  return null
}

/** Identifies the link. Whoever has waited for something compares it: another object means another link. */
export const currentLink = (): object | null => socket

/** Resolves when the socket is open; `listenToLink` then makes it the session's link. */
export async function connectTo(url: string, timeoutMs = 10_000): Promise<void> {
  const begun = takeAhead(url)
  dropLink()
  logger.cvproxy.info('[CONN] CONNECTING', { url })
  const opening = begun ?? new WebSocket(url)
  socket = opening
  commit('socket/SET_SOCKET_STATE', SocketState.CONNECTING)
  if (opening.readyState === WebSocket.OPEN) return
  await new Promise<void>((resolve, reject) => {
    const timer = setTimeout(() => {
      reject(new Error('Connection timeout'))
      opening.close()
    }, timeoutMs)
    const settle = (outcome: () => void) => () => {
      clearTimeout(timer)
      outcome()
    }
    opening.addEventListener('open', settle(resolve), { once: true })
    const fail = settle(() => reject(new Error('Connection error')))
    opening.addEventListener('error', fail, { once: true })
  })
}

export function listenToLink({ onText, onLost }: LinkListener): void {
  const current = socket
  if (!current) return

  const opened = () => {
    if (current !== socket) return
    commit('socket/SET_SOCKET_STATE', SocketState.CONNECTED)
    logger.cvproxy.info('[CONN] CONNECTED', { host: store.state.socket.serverIp })
  }
  if (current.readyState === WebSocket.OPEN) opened()
  else current.addEventListener('open', opened, { once: true })

  current.addEventListener('message', ({ data }) => {
    if (current === socket && typeof data === 'string') onText(withoutPiledAccentsInJson(data))
  })
  current.addEventListener('error', () => logger.cvproxy.error('[CONN] CONNECTION_ERROR'), { once: true })
  const close = (event: CloseEvent) => {
    if (current !== socket) {
      logger.cvproxy.debug('[CONN] Ignoring close event from stale socket')
      return
    }
    // The socket is cleared first, so that `currentLink` tells whoever still waits for something that the link has
    // gone.
    socket = null
    onLost(event)
  }
  current.addEventListener('close', close, { once: true })
}

/** Gives the link up. What has been sent still goes out; nothing that arrives on it counts any more. */
export function dropLink(): void {
  const dropped = [socket, ahead]
  socket = ahead = null
  for (const one of dropped) one?.close()
}

/** As `dropLink`, and says so to whoever watches the link's state. */
export function disconnect(): void {
  dropLink()
  commit('socket/SET_SOCKET_STATE', SocketState.DISCONNECTED)
}

const sent = new Set<string>()

/** Whether this page has ever sent a request of that name. */
export const wasSent = (action: string): boolean => sent.has(action)

/** There is no queue: without an open link the request is dropped. */
export function send(message: ProxyRequest): void {
  if (message.action === 'logoff') deleteAuthCookies()
  if (socket?.readyState !== WebSocket.OPEN) {
    const readyState = socket?.readyState
    logger.cvproxy.warn('Socket is not ready to send messages', { action: message.action, readyState })
    return
  }
  const text = JSONParser.stringifyAction(message)
  logRequest(message, text, store.getters.isChatDisabled)
  socket.send(`${text}\n`)
  sent.add(message.action)
}

/** Removes what would sign the user in again without a question. */
function deleteAuthCookies(): void {
  TokenStorageService.removeItem(PROXY_TOKEN)
  TokenStorageService.setOmniToken('')
  pageStorage.removeItem('editions-data')
}
