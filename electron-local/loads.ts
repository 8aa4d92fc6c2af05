// Steps in where a page loads something: the program may forbid a move to another document, and addresses of its own
// schemes are led to where Chromium can load them.
import type { Session } from '#electron-local/chromium/connection.ts'
import type { Events } from '#electron-local/chromium/protocol.ts'
import { fromLocal, redirectedPatterns, toLocal } from '#electron-local/schemes.ts'

type Paused = Events['Fetch.requestPaused'][0]

export async function watchLoads(
  session: Session,
  topFrame: string,
  mayNavigate: (address: string, move: { isRedirect: boolean; isMainFrame: boolean }) => boolean,
): Promise<void> {
  const originOf = watchOrigins(session)
  const mayGo = (frameId: string, address: string, isRedirect: boolean) => {
    const isMainFrame = frameId === topFrame
    // As in Electron, moves of the frames inside a page are announced only if they are redirects.
    return (!isMainFrame && !isRedirect) || mayNavigate(address, { isRedirect, isMainFrame })
  }
  const redirect = (requestId: string, address: string, responseCode = 307) => {
    const responseHeaders = [{ name: 'Location', value: address }]
    session.tell('Fetch.fulfillRequest', { requestId, responseCode, responseHeaders })
  }
  const forbid = (requestId: string) =>
    session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })

  const decideOnRequest = (paused: Paused) => {
    const { requestId, request, frameId, resourceType, redirectedRequestId } = paused
    const address = toLocal(request.url, originOf(frameId))
    const isMove = resourceType === 'Document'
    if (address !== request.url) redirect(requestId, address)
    else if (isMove && !mayGo(frameId, address, redirectedRequestId !== undefined)) forbid(requestId)
    else session.tell('Fetch.continueRequest', { requestId })
  }

  /** A server may send the page on to one of our own schemes, to which Chromium knows no way. */
  const decideOnAnswer = ({ requestId, frameId, responseStatusCode, responseHeaders = [] }: Paused) => {
    const target = responseHeaders.find(({ name }) => name.toLowerCase() === 'location')?.value ?? ''
    const address = toLocal(target, originOf(frameId))
    if (address === target) session.tell('Fetch.continueResponse', { requestId })
    else if (!mayGo(frameId, address, true)) forbid(requestId)
    else redirect(requestId, address, responseStatusCode)
  }

  session.on('Fetch.requestPaused', (paused) => {
    if (paused.responseHeaders) decideOnAnswer(paused)
    else decideOnRequest(paused)
  })
  // For a link to one of our own schemes, Chromium would look for another program that opens it.
  session.on('Page.frameRequestedNavigation', ({ frameId, url }) => {
    const address = toLocal(url, originOf(frameId))
    if (frameId === topFrame && address !== url && mayGo(frameId, address, false))
      session.tell('Page.navigate', { url: address })
  })
  const documents = { resourceType: 'Document' as const }
  const patterns = [
    documents,
    { ...documents, requestStage: 'Response' as const },
    ...redirectedPatterns().map((urlPattern) => ({ urlPattern })),
  ]
  await session.send('Fetch.enable', { patterns })
}

/** Gives the origin of each frame as the program knows it; "null" for one that has none. */
function watchOrigins(session: Session): (frameId: string) => string {
  const origins = new Map<string, string>()
  const originOf = (frameId: string) => origins.get(frameId) ?? 'null'
  // Until a frame has a document of its own, its requests come from the one that holds it.
  session.on('Page.frameAttached', ({ frameId, parentFrameId }) =>
    origins.set(frameId, originOf(parentFrameId)),
  )
  session.on('Page.frameNavigated', ({ frame: { id, securityOrigin } }) =>
    origins.set(id, URL.canParse(securityOrigin) ? fromLocal(securityOrigin) : 'null'),
  )
  session.on('Page.frameDetached', ({ frameId }) => origins.delete(frameId))
  return originOf
}
