// Gives the content security policy to every document of the program's own, wherever it is loaded from.
import { session } from 'electron'
import { buildCsp } from '#host/main/pages/contentSecurityPolicy.ts'

const HEADER = 'Content-Security-Policy'

/** `rendererDevOrigin` is where pages come from while they are being built. */
export function shouldInjectCspForRequest(requestUrl: string, rendererDevOrigin?: string): boolean {
  if (!URL.canParse(requestUrl)) return false
  const { protocol, host, origin } = new URL(requestUrl)
  if (protocol === 'file:' || (protocol === 'app:' && host === 'webapp')) return true
  return rendererDevOrigin !== undefined && origin === rendererDevOrigin
}

const isDocumentResourceType = (type: string): boolean => type === 'mainFrame' || type === 'subFrame'

/**
 * Adds the policy to the answers that this hook gets to see. On some systems those of our own scheme aren't among them,
 * so what serves that scheme sends the policy, too.
 */
export function installCsp(rendererDevOrigin?: string): void {
  const policy = buildCsp()
  session.defaultSession.webRequest.onHeadersReceived(
    { urls: ['<all_urls>'], types: ['mainFrame', 'subFrame'] },
    ({ url, resourceType, responseHeaders }, respond) => {
      if (!isDocumentResourceType(resourceType) || !shouldInjectCspForRequest(url, rendererDevOrigin)) {
        respond({})
        return
      }
      const others = Object.entries(responseHeaders ?? {}).filter(
        ([name]) => name.toLowerCase() !== HEADER.toLowerCase(),
      )
      respond({ responseHeaders: { ...Object.fromEntries(others), [HEADER]: [policy] } })
    },
  )
}
