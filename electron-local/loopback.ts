// One web server, for the browser of this program: it answers for the program's schemes, shows the empty page that a
// window begins with, and carries the messages that are too long for the debugging pipe.
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Readable } from 'node:stream'
import type { ReadableStream as NodeStream } from 'node:stream/web'
import { pipeline } from 'node:stream/promises'
import { text } from 'node:stream/consumers'
import { fromLocal, initiatorOf, localHeader } from '#electron-local/schemes.ts'

/** The page has the origin of the program's pages, or Chromium would start a second process for the one that follows. */
export const emptyPage = 'http://webapp.localhost/.window.html'

/** Where preload scripts leave and fetch long messages, on the origin of their page; only they know the key. */
export const letterbox = { path: '/.letters/', key: randomUUID() }

const handlers = new Map<string, (request: Request) => Response | Promise<Response>>()
const letters = new Map<string, string>()

export function answerScheme(
  scheme: string,
  handler: (request: Request) => Response | Promise<Response>,
): void {
  handlers.set(scheme, handler)
}

/** Keeps a text until it is fetched once, and gives the name to fetch it by. */
export function leaveLetter(letter: string): string {
  const name = randomUUID()
  letters.set(name, letter)
  setTimeout(() => letters.delete(name), 60_000).unref()
  return name
}

export function takeLetter(name: string): string {
  const letter = letters.get(name)
  letters.delete(name)
  if (letter === undefined) throw new Error(`There is no letter ${name}`)
  return letter
}

/** Starts the server and gives its port. */
export async function startLoopback(): Promise<number> {
  const server = createServer((request, response) => {
    answer(request, response).catch((error: unknown) => {
      console.error(`${request.url ?? ''} failed:`, error)
      response.destroy()
    })
  })
  server.listen(0, '127.0.0.1').unref()
  await once(server, 'listening')
  return (server.address() as AddressInfo).port
}

async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const local = `http://${request.headers.host ?? ''}${request.url ?? ''}`
  if (request.url?.startsWith(letterbox.path)) return answerLetter(request, response)
  if (local === emptyPage) {
    response.setHeader('Content-Type', 'text/html')
    response.end('<!doctype html><meta name="color-scheme" content="light dark">')
    return
  }
  const address = fromLocal(local)
  const handler = handlers.get(address.slice(0, address.indexOf(':')))
  if (!handler) {
    response.writeHead(404).end()
    return
  }
  const { method = 'GET', headers: asked } = request
  const initiatorOrigin = initiatorOf(request.url ?? '')
  const { status, headers, body } = await handler(
    Object.assign(new Request(address, { method, headers: asked as Record<string, string> }), {
      initiatorOrigin,
    }),
  )
  for (const [name, value] of headers) response.setHeader(name, localHeader(name, value))
  response.writeHead(status)
  // A page that is closed while it is answered is no fault.
  if (body) await pipeline(Readable.fromWeb(body as NodeStream<Uint8Array>), response).catch(() => undefined)
  else response.end()
}

async function answerLetter(request: IncomingMessage, response: ServerResponse): Promise<void> {
  if (request.headers.authorization !== letterbox.key) response.writeHead(403).end()
  else if (request.method === 'POST') response.end(leaveLetter(await text(request)))
  else response.end(takeLetter(request.url?.slice(letterbox.path.length) ?? ''))
}
