// Steps in where a page loads something: the program may forbid a move to another document, and addresses of its own
// schemes are led to where Chromium can load them.
import type { Session } from '#electron-local/chromium/connection.ts'
import { redirectedPatterns, toLocal } from '#electron-local/schemes.ts'

export async function watchLoads(
  session: Session,
  topFrame: string,
  mayNavigate: (address: string) => boolean,
): Promise<void> {
  session.on('Fetch.requestPaused', ({ requestId, request: { url }, frameId, resourceType }) => {
    const address = toLocal(url)
    if (address !== url) {
      const responseHeaders = [{ name: 'Location', value: address }]
      session.tell('Fetch.fulfillRequest', { requestId, responseCode: 307, responseHeaders })
    } else if (resourceType === 'Document' && frameId === topFrame && !mayNavigate(url))
      session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    else session.tell('Fetch.continueRequest', { requestId })
  })
  const patterns = [
    { resourceType: 'Document' as const },
    ...redirectedPatterns().map((urlPattern) => ({ urlPattern })),
  ]
  await session.send('Fetch.enable', { patterns })
}
