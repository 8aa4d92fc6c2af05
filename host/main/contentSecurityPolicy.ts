// Keeps the program's own documents to scripts and connections that belong to it. Foreign documents keep their headers.
import { session, type OnHeadersReceivedListenerDetails } from 'electron'
import { build } from '#host/utils/build.ts'

export function buildCsp(): string {
  return [
    "default-src 'self'",
    "object-src 'none'",
    "base-uri 'self'",
    `script-src 'self' 'unsafe-inline' 'unsafe-eval' ${build.makerSite} https://127.0.0.1:*`,
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data: blob: cid: https: media-loader:",
    "font-src 'self' data:",
    "connect-src 'self' blob: https: wss: media-loader:",
    "media-src 'self' blob: https: mediastream: media-loader:",
    "worker-src 'self' blob:",
    "frame-src 'self' blob: https: media-loader:",
    "frame-ancestors 'self'",
  ].join('; ')
}

export function shouldInjectCspForRequest(requestUrl: string, rendererDevOrigin?: string): boolean {
  if (!URL.canParse(requestUrl)) return false
  const { protocol, host, origin } = new URL(requestUrl)
  return protocol === 'file:' || (protocol === 'app:' && host === 'webapp') || origin === rendererDevOrigin
}

export const isDocumentResourceType = (type: OnHeadersReceivedListenerDetails['resourceType']): boolean =>
  type === 'mainFrame' || type === 'subFrame'

/** Gives documents the policy that this program doesn't serve itself: in a development run, those of its server. */
export function addCspToDocuments(rendererDevOrigin: string): void {
  const policy = buildCsp()
  const filter = { urls: [`${rendererDevOrigin}/*`] }
  session.defaultSession.webRequest.onHeadersReceived(
    filter,
    ({ url, resourceType, responseHeaders }, callback) => {
      const own = isDocumentResourceType(resourceType) && shouldInjectCspForRequest(url, rendererDevOrigin)
      callback(own ? { responseHeaders: { ...responseHeaders, 'Content-Security-Policy': policy } } : {})
    },
  )
}
