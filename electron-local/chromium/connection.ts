// Speaks Chromium's debugging protocol over the two pipes that the browser was started with.
import { EventEmitter } from 'node:events'
import type { Readable, Writable } from 'node:stream'
import type { Commands, Events } from '#electron-local/chromium/protocol.ts'

interface Answer {
  method: string
  sessionId: string | undefined
  resolve(result: unknown): void
  reject(error: Error): void
}

interface Message {
  id?: number
  sessionId?: string
  method?: keyof Events
  params?: unknown
  result?: unknown
  error?: { message: string }
}

/** The conversation with the browser itself, or with one of its pages. */
export class Session extends EventEmitter<Events> {
  readonly #connection: Connection
  readonly #id: string | undefined

  constructor(connection: Connection, id?: string) {
    super()
    this.#connection = connection
    this.#id = id
  }

  send<Method extends keyof Commands>(
    method: Method,
    ...params: Parameters<Commands[Method]>
  ): Promise<ReturnType<Commands[Method]>> {
    return this.#connection.send(method, params[0], this.#id) as Promise<ReturnType<Commands[Method]>>
  }

  /** Sends a command whose target may be closed already, which is no fault. */
  tell<Method extends keyof Commands>(method: Method, ...params: Parameters<Commands[Method]>): void {
    this.send(method, ...params).catch(() => undefined)
  }
}

export class Connection {
  readonly browser = new Session(this)
  readonly #output: Writable
  readonly #sessions = new Map<string | undefined, Session>([[undefined, this.browser]])
  readonly #answers = new Map<number, Answer>()
  #lastId = 0

  constructor(input: Readable, output: Writable) {
    this.#output = output
    output.on('error', () => undefined)
    input.on('error', () => undefined)
    input.on('close', () => this.#end(undefined))
    let unfinished: Buffer[] = []
    input.on('data', (data: Buffer) => {
      // Messages end with a zero byte, and the pipe may cut them anywhere.
      let start = 0
      for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
        const text = Buffer.concat([...unfinished, data.subarray(start, end)]).toString()
        unfinished = []
        start = end + 1
        try {
          this.#receive(JSON.parse(text) as Message)
        } catch (error) {
          // The program hears of the error as of any other fault of a listener, after the next messages had their turn.
          queueMicrotask(() => {
            throw error
          })
        }
      }
      if (start < data.length) unfinished.push(data.subarray(start))
    })
  }

  session(id: string): Session {
    const session = new Session(this, id)
    this.#sessions.set(id, session)
    return session
  }

  send(method: string, params: unknown, sessionId: string | undefined): Promise<unknown> {
    const id = ++this.#lastId
    return new Promise((resolve, reject) => {
      this.#answers.set(id, { method, sessionId, resolve, reject })
      this.#output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    })
  }

  #receive({ id, sessionId, method, params, result, error }: Message): void {
    if (id !== undefined) {
      const answer = this.#answers.get(id)
      this.#answers.delete(id)
      if (error) answer?.reject(new Error(`${answer.method}: ${error.message}`))
      else answer?.resolve(result)
    } else if (method) {
      this.#sessions.get(sessionId)?.emit(method, params as never)
      if (method === 'Target.detachedFromTarget') this.#end((params as { sessionId: string }).sessionId)
    }
  }

  /** Ends the conversation with one page, or with the browser and thereby all of them. */
  #end(ended: string | undefined): void {
    for (const [id, answer] of this.#answers) {
      if (ended !== undefined && answer.sessionId !== ended) continue
      this.#answers.delete(id)
      answer.reject(new Error(`${answer.method}: the target is closed`))
    }
    const session = this.#sessions.get(ended)
    this.#sessions.delete(ended)
    session?.emit('closed')
  }
}
