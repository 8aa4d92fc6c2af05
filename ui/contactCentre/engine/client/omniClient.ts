// Asks the contact-centre service and hears from it. Each request has one answer: a reply, a refusal, or that none came.
import { ApiError, OmniSdkErrorCode, SDKError } from '#ui/contactCentre/engine/client/errors.ts'
import { readEvent, readReply } from '#ui/contactCentre/engine/client/forms.ts'
import { OmniSocket, type OmniConnectionState } from '#ui/contactCentre/engine/client/omniSocket.ts'
import type { OmniActions, OmniEvents, OmniReply, OmniRequest } from '#ui/contactCentre/omni.wire.ts'
import { parseRecord } from '#ui/foundation/checks.ts'
import { hasForm } from '#ui/foundation/forms.ts'
import { logger } from '#ui/foundation/logger.ts'
import { SIGN_OF_LIFE_MS } from '#ui/foundation/signOfLife.ts'

const REQUEST_TIMEOUT = 60_000
const LOOK_EVERY_MS = 5000

export type OmniEventHandlers = { [Name in keyof OmniEvents]?: (payload: OmniEvents[Name]) => unknown }

interface Options {
  domain: string
  token: string
  handlers: OmniEventHandlers
  /** Runs each time that a socket has opened. */
  onOpen: () => void
  /** Runs while nothing is heard and nothing was asked. Whatever is asked then tells whether the service is still there. */
  onSilence: () => void
  onStateChange: (state: OmniConnectionState) => void
}

interface Waiting {
  action: keyof OmniActions
  resolve: (payload: unknown) => void
  reject: (error: Error) => void
}

export class OmniClient {
  readonly #socket: OmniSocket
  readonly #handlers: OmniEventHandlers
  readonly #lookForLife: () => void
  readonly #waiting = new Map<string, Waiting>()
  #lastId = 0
  #heardAt = 0
  readonly #watch: ReturnType<typeof setInterval>

  constructor({ domain, token, handlers, onOpen, onSilence, onStateChange }: Options) {
    this.#handlers = handlers
    this.#lookForLife = onSilence
    this.#socket = new OmniSocket(domain, token, {
      opened: onOpen,
      lost: () => this.#failAll(),
      received: (text) => this.#receive(text),
      changed: onStateChange,
    })
    this.#watch = setInterval(() => {
      const isIdle = this.#socket.isOpen && this.#waiting.size === 0
      if (isIdle && performance.now() - this.#heardAt >= SIGN_OF_LIFE_MS) onSilence()
    }, LOOK_EVERY_MS)
  }

  get isConnected(): boolean {
    return this.#socket.isOpen
  }

  /** Rejects with an `ApiError` for a refusal, else with an `SDKError`. */
  request<Action extends keyof OmniActions>(
    action: Action,
    payload: OmniActions[Action][0],
    timeout = REQUEST_TIMEOUT,
  ): Promise<OmniActions[Action][1]> {
    if (!this.#socket.isOpen) {
      this.#socket.hurry()
      return Promise.reject(new SDKError(OmniSdkErrorCode.NOT_CONNECTED))
    }
    const action_id = `${Date.now()}-${++this.#lastId}`
    const { promise, resolve, reject } = Promise.withResolvers<unknown>()
    this.#waiting.set(action_id, { action, resolve, reject })
    const askedAt = performance.now()
    const timer = setTimeout(() => {
      reject(new SDKError(OmniSdkErrorCode.TIMEOUT))
      // Some connections die without a word, so one on which nothing has come since the request is opened anew.
      if (this.#heardAt < askedAt) this.reconnect()
    }, timeout)
    logger.omni.debug('Request', { action, action_id })
    this.#socket.send({ action, action_id, payload } satisfies OmniRequest)
    return promise.finally(() => {
      clearTimeout(timer)
      this.#waiting.delete(action_id)
    }) as Promise<OmniActions[Action][1]>
  }

  /** Tells the client that the network is there again, or another one. */
  answerNetwork(): void {
    if (this.#socket.isOpen) this.#lookForLife()
    else this.#socket.openAnew()
  }

  settle(): void {
    this.#socket.settle()
  }

  reconnect(): void {
    this.#socket.restart()
  }

  disconnect(): void {
    clearInterval(this.#watch)
    this.#socket.close()
  }

  #failAll(): void {
    for (const { reject } of this.#waiting.values()) reject(new SDKError(OmniSdkErrorCode.NOT_CONNECTED))
  }

  #receive(text: string): void {
    this.#heardAt = performance.now()
    const frame = parseRecord(text)
    if (!hasForm(frame, { texts: ['event'], numbers: ['err_code'] }))
      logger.omni.warn('A frame is no event', { length: text.length })
    else if (frame.event === 'response') this.#takeReply(frame as unknown as OmniReply)
    else this.#takeEvent(String(frame.event), frame.payload)
  }

  #takeReply({ action, action_id, success, payload, err_code }: OmniReply): void {
    const waiting = this.#waiting.get(action_id)
    const answer = success === 1 && waiting && readReply(waiting.action, payload)
    if (answer) waiting.resolve(answer)
    else if (waiting) {
      logger.omni.warn('Refused, or no answer to the request', { action, action_id, success, err_code })
      waiting.reject(new ApiError(err_code || undefined))
    }
  }

  #takeEvent(event: string, payload: unknown): void {
    // An event may have the name of something that every object inherits, which is no handler.
    const name = event as keyof OmniEvents
    const take = Object.hasOwn(this.#handlers, event) && this.#handlers[name]
    if (!take) {
      logger.omni.info('Nobody takes this event', { event })
      return
    }
    const news = readEvent(name, payload)
    if (!news) {
      logger.omni.warn('An event lacks what its name says', { event })
      return
    }
    logger.omni.debug('Event', { event, ticket: (news as { ticket_id?: string }).ticket_id })
    try {
      take(news as never)
    } catch (error) {
      logger.omni.error('An event was lost', { event, error: String(error) })
    }
  }
}
