// Steps in where a page loads something: the program may forbid a move to another document, and addresses of its own
// schemes are led to where Chromium can load them.
import type { Session } from '#electron-local/chromium/connection.ts'
import type { Events } from '#electron-local/chromium/protocol.ts'
import { redirectedPatterns, toLocal } from '#electron-local/schemes.ts'

type Paused = Events['Fetch.requestPaused'][0]

export async function watchLoads(
  session: Session,
  topFrame: string,
  mayNavigate: (address: string, isRedirect: boolean) => boolean,
): Promise<void> {
  const redirect = (requestId: string, address: string, responseCode = 307) => {
    const responseHeaders = [{ name: 'Location', value: address }]
    session.tell('Fetch.fulfillRequest', { requestId, responseCode, responseHeaders })
  }
  const forbid = (requestId: string) =>
    session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })

  const decideOnRequest = (paused: Paused) => {
    const { requestId, request, frameId, resourceType, redirectedRequestId } = paused
    const address = toLocal(request.url)
    const isMove = resourceType === 'Document' && frameId === topFrame
    if (address !== request.url) redirect(requestId, address)
    else if (isMove && !mayNavigate(address, redirectedRequestId !== undefined)) forbid(requestId)
    else session.tell('Fetch.continueRequest', { requestId })
  }

  /** Chromium knows no way to a scheme of ours that a server sends the page to. */
  const decideOnAnswer = ({ requestId, frameId, responseStatusCode, responseHeaders = [] }: Paused) => {
    const target = responseHeaders.find(({ name }) => name.toLowerCase() === 'location')?.value ?? ''
    const address = toLocal(target)
    if (address === target) session.tell('Fetch.continueResponse', { requestId })
    else if (frameId === topFrame && !mayNavigate(address, true)) forbid(requestId)
    else redirect(requestId, address, responseStatusCode)
  }

  session.on('Fetch.requestPaused', (paused) => {
    if (paused.responseHeaders) decideOnAnswer(paused)
    else decideOnRequest(paused)
  })
  // Chromium would look for another program that opens such a link.
  session.on('Page.frameRequestedNavigation', ({ frameId, url }) => {
    const address = toLocal(url)
    if (frameId === topFrame && address !== url && mayNavigate(address, false))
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
