// Fetches a file, and tells how much of it has come.

/** @param onProgress in percent; not called where the server doesn't say how long the file is */
export async function download(
  url: string,
  onProgress: (percent: number) => void,
  options: RequestInit = {},
): Promise<Blob> {
  const response = await fetch(url, options)
  if (!response.ok || !response.body) throw new Error(`Status ${response.status}`)
  const total = Number(response.headers.get('content-length'))
  let received = 0
  const counted = new TransformStream<Uint8Array, Uint8Array>({
    transform(piece, out) {
      received += piece.length
      if (total) onProgress(Math.trunc((100 * received) / total))
      out.enqueue(piece)
    },
  })
  const type = response.headers.get('content-type')
  const headers = type ? { 'content-type': type } : undefined
  return new Response(response.body.pipeThrough(counted), { headers }).blob()
}
