// The maker's update server. It knows of no newer version until a test offers one.
import { createHash, randomBytes } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import {
  QelmApiErrorCode,
  UPDATE_PATH,
  type QelmApiRequest,
  type QelmApiResponse,
} from '#host/customWindows/updates/qelm.wire.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import type { Service } from '#sandbox/services/service.ts'

export interface UpdateOffer {
  version?: string
  /** In seconds since the epoch. */
  deadline?: number
  /** As a forger or a careless publisher would leave it. */
  checksum?: 'wrong' | 'missing'
  /** Its download only trickles, until another offer takes this one's place. */
  isSlow?: boolean
}

const NOTES =
  '<h3>What is new</h3><ul><li>Calls connect faster.</li><li>Search finds older messages.</li></ul>'
const PIECES = 16
const PIECE_BYTES = 256 * 1024
const TRICKLE_BYTES = 4 * 1024
/** Long enough for two reports of progress, which come once a second. */
const DOWNLOAD_MS = 1500

export const releasesOf = (pbx: Pbx) => pbx.keep<{ offer?: UpdateOffer }>('releases', () => ({}))

export function updates(pbx: Pbx): Service {
  let made: Buffer | undefined
  const file = () => (made ??= randomBytes(PIECES * PIECE_BYTES))
  const digestOf = (content: Buffer | string) => createHash('sha512').update(content).digest('base64')

  function reply(address: string): QelmApiResponse {
    const { offer } = releasesOf(pbx)
    if (!offer) return { code: QelmApiErrorCode.NO_UPDATE }
    const { version = '9.0.0', deadline, checksum } = offer
    return {
      code: QelmApiErrorCode.HAS_UPDATE,
      version,
      deadline,
      link: new URL(`files/varnok-${version}.AppImage`, address).href,
      ...(checksum !== 'missing' && { sha512: digestOf(checksum === 'wrong' ? 'another file' : file()) }),
      change_log: Buffer.from(NOTES).toString('base64'),
    }
  }

  function download(): Response {
    let sent = 0
    const body = new ReadableStream<Uint8Array>({
      async pull(stream) {
        await wait(DOWNLOAD_MS / PIECES)
        const piece = file().subarray(
          sent,
          sent + (releasesOf(pbx).offer?.isSlow ? TRICKLE_BYTES : PIECE_BYTES),
        )
        stream.enqueue(piece)
        sent += piece.length
        if (sent === file().length) stream.close()
      },
    })
    return new Response(body, { headers: { 'Content-Length': String(file().length) } })
  }

  return {
    web: {
      [`/qelm/${UPDATE_PATH}`]: async (request) => {
        if (request.method !== 'POST') return new Response(null, { status: 405 })
        const { email, installed, platform } = (await request.json()) as QelmApiRequest
        pbx.log(`${email} looked for an update of ${installed} (${platform})`)
        return Response.json(reply(request.url))
      },
      '/qelm/files/': download,
    },
  }
}
