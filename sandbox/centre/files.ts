// The files that customers and agents send each other.
import mime from 'mime'
import type { OmniFileRecord } from '#ui/contactCentre/omni.wire.ts'
import { demoFiles, readDemoFile, type DemoFile, type DemoFileName } from '#sandbox/files/demoFiles.ts'
import { examine, type SmallPicture } from '#sandbox/files/uploads.ts'
import type { Records } from '#sandbox/records.ts'

const THUMBNAIL = '_thumb.jpg'

/** The small picture of a demo file. The contact centre has one of PDFs, too. */
const smallPictureOf = ({ source, thumbnail }: DemoFile): DemoFile['thumbnail'] =>
  source === 'report.pdf' ? ['report.jpg', '339x480'] : thumbnail

export class CentreFiles {
  /** What agents have uploaded, and small pictures of it, by id. */
  readonly #uploads: Map<string, Uint8Array<ArrayBuffer>>

  constructor(pbx: Records) {
    this.#uploads = pbx.keep('customer files', () => new Map<string, Uint8Array<ArrayBuffer>>())
  }

  /** The content of a file; nothing if it isn't there. */
  read(id: string): Uint8Array<ArrayBuffer> | undefined {
    const [name = '', isSmall] = id.split(THUMBNAIL)
    const [, demo] = Object.entries<DemoFile>(demoFiles).find(([key]) => name === `demo-${key}`) ?? []
    const source = isSmall === undefined ? demo?.source : demo && smallPictureOf(demo)?.[0]
    return source ? readDemoFile(source) : this.#uploads.get(id)
  }

  async store(name: string, bytes: Uint8Array<ArrayBuffer>): Promise<OmniFileRecord> {
    const { id, type, small } = await examine(name, bytes)
    this.#uploads.set(id, bytes)
    if (small) this.#uploads.set(id + THUMBNAIL, small.bytes)
    return describe(id, name, type, bytes, small)
  }
}

const describe = (
  id: string,
  name: string,
  type: string,
  bytes: Uint8Array,
  small: SmallPicture | undefined,
): OmniFileRecord => ({
  id,
  type,
  mime_type: mime.getType(name) ?? 'application/octet-stream',
  name,
  size: bytes.length,
  dimensions: small?.size ?? '',
  thumbnail: small ? id + THUMBNAIL : '',
  thumb_dim: small?.size ?? '',
  thumb_size: small?.bytes.length ?? 0,
  duration: 0,
})

/** The record of a file of the demo's own. */
export function demoFile(key: DemoFileName): OmniFileRecord {
  const { source, name, type } = demoFiles[key]
  const thumbnail = smallPictureOf(demoFiles[key])
  const small = thumbnail && { bytes: readDemoFile(thumbnail[0]), size: thumbnail[1] }
  return describe(`demo-${key}`, name, type, readDemoFile(source), small)
}
