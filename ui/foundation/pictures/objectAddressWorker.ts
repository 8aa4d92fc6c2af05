// Answers each picture with an object address for it, in their order.
addEventListener('message', ({ data }: MessageEvent<Blob>) => postMessage(URL.createObjectURL(data)))
