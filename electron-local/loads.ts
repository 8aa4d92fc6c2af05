// Steps in where a page loads something: the program may forbid a move to another document and change a document's
// headers, and addresses of its own schemes are led to where Chromium can load them.
import type { Session } from '#electron-local/chromium/connection.ts'
import type { Events } from '#electron-local/chromium/protocol.ts'
import { redirectedPatterns, toLocal } from '#electron-local/schemes.ts'
import { changeHeaders, watchedDocuments } from '#electron-local/session.ts'

export async function watchLoads(
  session: Session,
  topFrame: string,
  mayNavigate: (address: string) => boolean,
): Promise<void> {
  const answer = async (paused: Events['Fetch.requestPaused'][0]) => {
    const { requestId, frameId, resourceType, responseStatusCode, responseHeaders = [] } = paused
    const { url } = paused.request
    const address = toLocal(url)
    const isMain = resourceType === 'Document' && frameId === topFrame
    if (responseStatusCode !== undefined)
      session.tell('Fetch.continueResponse', {
        requestId,
        responseCode: responseStatusCode,
        responseHeaders: await changeHeaders(
          { url, resourceType: isMain ? 'mainFrame' : 'subFrame' },
          responseHeaders,
        ),
      })
    else if (address !== url)
      session.tell('Fetch.fulfillRequest', {
        requestId,
        responseCode: 307,
        responseHeaders: [{ name: 'Location', value: address }],
      })
    else if (isMain && !mayNavigate(address))
      session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    else session.tell('Fetch.continueRequest', { requestId })
  }
  session.on('Fetch.requestPaused', (paused) => void answer(paused))
  await session.send('Fetch.enable', {
    patterns: [
      { resourceType: 'Document', requestStage: 'Request' },
      ...redirectedPatterns().map((urlPattern) => ({ urlPattern })),
      ...watchedDocuments().map((urlPattern) => ({
        urlPattern,
        resourceType: 'Document' as const,
        requestStage: 'Response' as const,
      })),
    ],
  })
}
