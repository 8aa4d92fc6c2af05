// A `fetch` that tells how far its upload has come, which the platform's own can't.

export interface UploadProgress {
  loaded: number
  total: number
}

interface Upload {
  method: string
  headers?: Record<string, string>
  body?: XMLHttpRequestBodyInit
  signal?: AbortSignal
}

export const fetchWithProgress =
  (onProgress: (progress: UploadProgress) => void) =>
  (address: string, { method, headers = {}, body, signal }: Upload): Promise<Response> =>
    new Promise((resolve, reject) => {
      signal?.throwIfAborted()
      const request = new XMLHttpRequest()
      const abort = () => request.abort()
      request.open(method, address)
      for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
      request.upload.addEventListener('progress', ({ loaded, total }) => onProgress({ loaded, total }))
      request.addEventListener('load', () => resolve(responseOf(request)))
      request.addEventListener('error', () => reject(new TypeError('Failed to upload')))
      request.addEventListener('abort', () => reject(signal?.reason as Error))
      request.addEventListener('loadend', () => signal?.removeEventListener('abort', abort))
      signal?.addEventListener('abort', abort)
      request.send(body)
    })

function responseOf(request: XMLHttpRequest): Response {
  const { status, statusText, responseText } = request
  const lines = request.getAllResponseHeaders().matchAll(/^([^:\r\n]+): ?(.*)$/gm)
  const headers = [...lines].map(([, name = '', value = '']): [string, string] => [name, value])
  // A status such as 204 may have no body, not even an empty one.
  return new Response(responseText || null, { status, statusText, headers })
}
