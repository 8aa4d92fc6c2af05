// The policy that keeps the program's own documents to scripts and connections that belong to it. Documents from
// elsewhere keep their own headers.

/** The service by which the headset library reaches headsets by Poly. It answers by scripts. */
const HEADSET_SERVICE = 'https://127.0.0.1:32018'

export function buildCsp(): string {
  return [
    "default-src 'self'",
    "object-src 'none'",
    "base-uri 'self'",
    `script-src 'self' 'wasm-unsafe-eval' ${HEADSET_SERVICE}`,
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
