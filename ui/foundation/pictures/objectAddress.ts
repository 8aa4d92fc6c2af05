// Makes object addresses in a worker. Each one waits for the browser's main process, which on the desktop is the program's host
// and may be busy with the database: a scrolling list of photos would stand still meanwhile.

let worker: Worker | undefined
const waiting: { picture: Blob; resolve: (address: string) => void }[] = []

/** The worker lives as long as the page, since the addresses that it made end with it. */
function startWorker(): Worker {
  const started = new Worker(new URL('./objectAddressWorker.ts', import.meta.url), { type: 'module' })
  started.onmessage = ({ data }: MessageEvent<string>) => waiting.shift()?.resolve(data)
  // The worker's file could not be loaded, so the page makes the addresses itself.
  started.onerror = () => {
    worker = undefined
    for (const { picture, resolve } of waiting.splice(0)) resolve(URL.createObjectURL(picture))
  }
  return started
}

export function objectAddressOf(picture: Blob): Promise<string> {
  worker ??= startWorker()
  worker.postMessage(picture)
  return new Promise((resolve) => waiting.push({ picture, resolve }))
}
