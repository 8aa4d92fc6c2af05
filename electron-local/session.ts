// `session`: lets the program change the headers of documents before a page sees them.
import type {
  HeadersReceivedResponse,
  OnHeadersReceivedListenerDetails,
  WebRequest,
  WebRequestFilter,
} from 'electron'
import type { HeaderEntry } from '#electron-local/chromium/protocol.ts'
import { localHeader } from '#electron-local/schemes.ts'

type Listener = (
  details: OnHeadersReceivedListenerDetails,
  callback: (response: HeadersReceivedResponse) => void,
) => void

let patterns: string[] = []
let listener: Listener | null | undefined

const webRequest: Pick<WebRequest, 'onHeadersReceived'> = {
  onHeadersReceived(filter: WebRequestFilter | Listener | null, filtered?: Listener | null) {
    const filters = filter !== null && typeof filter !== 'function'
    patterns = filters ? filter.urls : ['*']
    listener = filters ? filtered : filter
  },
}

export const session = { defaultSession: { webRequest } }

/** Addresses of the documents whose headers the program wants to see. */
export const watchedDocuments = (): string[] => (listener ? patterns : [])

export function changeHeaders(
  details: Pick<OnHeadersReceivedListenerDetails, 'url' | 'resourceType'>,
  received: HeaderEntry[],
): Promise<HeaderEntry[]> {
  const responseHeaders: Record<string, string[]> = {}
  for (const { name, value } of received) (responseHeaders[name] ??= []).push(value)
  return new Promise((resolve) => {
    const answer = ({ responseHeaders: changed = responseHeaders }: HeadersReceivedResponse) =>
      resolve(
        Object.entries(changed).flatMap(([name, values]) =>
          [values].flat().map((value) => ({ name, value: localHeader(name, value) })),
        ),
      )
    if (listener) listener({ ...details, responseHeaders } as OnHeadersReceivedListenerDetails, answer)
    else answer({})
  })
}
