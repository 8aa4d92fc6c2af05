// The small picture of an uploaded picture or film.
import { execFile } from 'node:child_process'
import ffmpeg from '@ffmpeg-installer/ffmpeg'

const FIT = "scale='min(480,iw)':'min(480,ih)':force_original_aspect_ratio=decrease"
const START_OF_FRAME = Buffer.from([0xff, 0xc0, 0x00])

/** A JPEG and its size as "320x240"; none for what can't be decoded. */
export function makeThumbnail(
  source: Uint8Array,
): Promise<{ bytes: Uint8Array<ArrayBuffer>; size: string } | undefined> {
  const input = ['-protocol_whitelist', 'pipe', '-i', 'pipe:0']
  const output = ['-frames:v', '1', '-vf', FIT, '-q:v', '4', '-f', 'mjpeg', 'pipe:1']
  return new Promise((resolve) => {
    const child = execFile(
      ffmpeg.path,
      [...input, ...output],
      { encoding: 'buffer', timeout: 10_000 },
      (error, jpeg) => {
        const at = error ? -1 : jpeg.indexOf(START_OF_FRAME)
        resolve(
          at < 0
            ? undefined
            : {
                bytes: Uint8Array.from(jpeg),
                size: `${jpeg.readUInt16BE(at + 7)}x${jpeg.readUInt16BE(at + 5)}`,
              },
        )
      },
    )
    // It stops reading once it has its one picture.
    child.stdin?.on('error', () => undefined).end(source)
  })
}
