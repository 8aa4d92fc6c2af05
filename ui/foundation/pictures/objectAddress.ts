// Makes object addresses off the page's thread. Each one waits for the browser's main process, which is ours on the
// desktop and may be busy with the database: a scrolling list of photos would stand still with it.

let worker: Worker | undefined
const waiting: { picture: Blob; resolve: (address: string) => void }[] = []

/** It lives as long as the page, since its addresses end with it. */
function startWorker(): Worker {
  const started = new Worker(new URL('./objectAddressWorker.ts', import.meta.url), { type: 'module' })
  started.onmessage = ({ data }: MessageEvent<string>) => waiting.shift()?.resolve(data)
  // Its file could not be loaded.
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
