// The policy that keeps the program's own documents to scripts and connections that belong to it. Documents from
// elsewhere keep their own headers.
import { build } from '#host/brand/build.ts'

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
