// Portraits for the colleagues who begin with a picture: drawn point by point, since the program shows nobody's SVG.
import { crc32, deflateSync } from 'node:zlib'

const SKINS = ['#c68a62', '#8d5a3c', '#e3b18c']
const HAIR = ['#231a17', '#4a2c1b']

const SIZE = 96
/** A pixel is the mean of so many points in each direction, since edges would otherwise be steps. */
const POINTS = 2

export const portraitFile = (extension: string): string => `${extension}-portrait.png`

/** How somebody looks, in pictures as in films. */
export function looksOf(extension: string) {
  const seed = Number(extension) || 0
  return { hue: (seed * 47) % 360, skin: SKINS[seed % SKINS.length], hair: HAIR[seed % HAIR.length] }
}

type Colour = readonly number[]
type Shape = (x: number, y: number) => boolean

const ofHex = (hex = ''): Colour => [...Buffer.from(hex.slice(1), 'hex')]

/** The colour of a hue in degrees; saturation and lightness go from 0 to 1. */
function ofHue(hue: number, saturation: number, lightness: number): Colour {
  const spread = saturation * Math.min(lightness, 1 - lightness)
  return [0, 8, 4].map((offset) => {
    const place = (offset + hue / 30) % 12
    return 255 * (lightness - spread * Math.max(-1, Math.min(place - 3, 9 - place, 1)))
  })
}

const ellipse =
  (centreX: number, centreY: number, width: number, height: number): Shape =>
  (x, y) =>
    ((x - centreX) / width) ** 2 + ((y - centreY) / height) ** 2 <= 1

const face = ellipse(48, 46, 16, 19)
const eyes = [ellipse(42, 47.5, 1.4, 1.8), ellipse(54, 47.5, 1.4, 1.8)]
const lips = ellipse(48, 54, 6.5, 6)
const mouth = ellipse(48, 52, 7.5, 6)

/** Draws somebody's portrait, as PNG. */
export function drawPortrait(extension: string): Uint8Array<ArrayBuffer> {
  const { hue, skin, hair } = looksOf(extension)
  const layers: [Shape, Colour][] = [
    [() => true, ofHue(hue, 0.45, 0.78)],
    [ellipse(48, 40, 22, 24), ofHex(hair)],
    [ellipse(48, 100, 36, 28), ofHue(hue + 150, 0.35, 0.35)],
    [(x, y) => x > 41 && x < 55 && y > 58 && y < 78, ofHex(skin)],
    [face, ofHex(skin)],
    [(x, y) => face(x, y) && y < 41 - Math.abs(x - 45) / 3, ofHex(hair)],
    [(x, y) => eyes.some((eye) => eye(x, y)), ofHex(hair)],
    [(x, y) => lips(x, y) && !mouth(x, y), ofHex(hair)],
  ]
  const colourAt = (x: number, y: number) => layers.findLast(([shape]) => shape(x, y))?.[1] ?? []
  const rows = Array.from({ length: SIZE }, (_, y) => {
    const pixels = Array.from({ length: SIZE }, (_, x) => {
      const points = Array.from({ length: POINTS ** 2 }, (_, at) =>
        colourAt(x + ((at % POINTS) + 0.5) / POINTS, y + (Math.floor(at / POINTS) + 0.5) / POINTS),
      )
      return [0, 1, 2].map((part) => points.reduce((sum, point) => sum + (point[part] ?? 0), 0) / POINTS ** 2)
    })
    // In PNG each row begins with its filter; 0 is none.
    return [0, ...pixels.flat()]
  })
  return Uint8Array.from(pngOf(Buffer.from(rows.flat())))
}

function pngOf(rows: Buffer): Buffer {
  const part = (type: string, data: Buffer) => {
    const body = Buffer.concat([Buffer.from(type), data])
    const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)]
    length.writeUInt32BE(data.length)
    sum.writeUInt32BE(crc32(body))
    return Buffer.concat([length, body, sum])
  }
  const head = Buffer.alloc(13)
  head.writeUInt32BE(SIZE, 0)
  head.writeUInt32BE(SIZE, 4)
  // The pixels have eight bits for each of red, green and blue.
  head.set([8, 2], 8)
  const signature = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1')
  return Buffer.concat([
    signature,
    part('IHDR', head),
    part('IDAT', deflateSync(rows)),
    part('IEND', Buffer.alloc(0)),
  ])
}
