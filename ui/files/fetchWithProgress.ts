// A `fetch` that tells how far it has come with what it sends, or else with what it gets. The platform's own can't tell
// of an upload.

export interface Progress {
  loaded: number
  /** 0 while nobody knows. */
  total: number
}

interface Transfer {
  method?: string
  headers?: Record<string, string>
  body?: XMLHttpRequestBodyInit
  signal?: AbortSignal
}

export const fetchWithProgress =
  (onProgress: (progress: Progress) => void) =>
  (address: string, { method = 'GET', headers = {}, body, signal }: Transfer): Promise<Response> =>
    new Promise((resolve, reject) => {
      signal?.throwIfAborted()
      const request = new XMLHttpRequest()
      const abort = () => request.abort()
      request.open(method, address)
      // The browser puts a blob together off the page's thread.
      request.responseType = 'blob'
      for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
      const moving = body ? request.upload : request
      moving.addEventListener('progress', (event) => {
        const { loaded, total } = event as ProgressEvent
        onProgress({ loaded, total })
      })
      const fail = () => reject(new TypeError('The transfer failed'))
      request.addEventListener('load', () => (request.response ? resolve(responseOf(request)) : fail()))
      request.addEventListener('error', fail)
      request.addEventListener('abort', () => reject(signal?.reason as Error))
      request.addEventListener('loadend', () => signal?.removeEventListener('abort', abort))
      signal?.addEventListener('abort', abort)
      request.send(body)
    })

function responseOf(request: XMLHttpRequest): Response {
  const { status, statusText } = request
  const bytes = request.response as Blob
  const lines = request.getAllResponseHeaders().matchAll(/^([^:\r\n]+): ?(.*)$/gm)
  const headers = [...lines].map(([, name = '', value = '']): [string, string] => [name, value])
  // A status such as 204 may have no body, not even an empty one.
  return new Response(bytes.size > 0 ? bytes : null, { status, statusText, headers })
}
