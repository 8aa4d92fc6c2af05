// Draws the user before another background, beside the page's thread. It also gives the beat: a page that isn't seen has
// slow timers.
import { loadPersonMask } from '#ui/meetings/engine/video/background/personMask.ts'

/** The first message; pictures of the camera follow, one at a time. */
export interface BackgroundStart {
  /** Without it what is behind the user is blurred. */
  picture: ImageBitmap | null
}

/** A finished picture, or nothing when the next one of the camera may come. */
export type BackgroundAnswer = ImageBitmap | null

const BEAT_MS = 1000 / 30
/** The last steps are done on a small copy: nobody sees the difference, and it takes a sixteenth of the time. */
const SHRUNK = 4
const BLUR = 25
const EDGE = { picture: 4, blur: 8 }

const canvasOf = (width: number, height: number) => {
  const context = new OffscreenCanvas(width, height).getContext('2d')
  if (!context) throw new Error('There is no canvas for the background')
  return context
}

let behind: ImageBitmap | null = null
const findingPerson = loadPersonMask()
let whole = canvasOf(1, 1)
let small = canvasOf(1, 1)

async function draw(camera: ImageBitmap): Promise<ImageBitmap> {
  const { width, height } = camera
  const findPerson = await findingPerson
  const person = await findPerson(camera)
  if (whole.canvas.width !== width || whole.canvas.height !== height) {
    whole = canvasOf(width, height)
    small = canvasOf(Math.ceil(width / SHRUNK), Math.ceil(height / SHRUNK))
  }
  const { width: smallWidth, height: smallHeight } = small.canvas

  small.globalCompositeOperation = 'copy'
  small.filter = `blur(${(behind ? EDGE.picture : EDGE.blur) / SHRUNK}px)`
  small.drawImage(person, 0, 0, smallWidth, smallHeight)
  whole.globalCompositeOperation = 'copy'
  whole.drawImage(small.canvas, 0, 0, width, height)
  whole.globalCompositeOperation = 'source-in'
  whole.drawImage(camera, 0, 0)
  whole.globalCompositeOperation = 'destination-over'
  if (behind) whole.drawImage(behind, 0, 0, width, height)
  else {
    // The room would show as it is.
    if (!('filter' in small)) throw new Error('This browser blurs no pictures')
    small.filter = `blur(${BLUR / SHRUNK}px)`
    // Beyond its edges, or they would be blurred with nothing.
    small.drawImage(camera, -BLUR, -BLUR, smallWidth + 2 * BLUR, smallHeight + 2 * BLUR)
    whole.drawImage(small.canvas, 0, 0, width, height)
  }
  return whole.canvas.transferToImageBitmap()
}

addEventListener('message', ({ data }: MessageEvent<BackgroundStart | ImageBitmap>) => {
  if (!(data instanceof ImageBitmap)) {
    behind = data.picture
    setInterval(() => postMessage(null), BEAT_MS)
    return
  }
  draw(data)
    .then((finished) => {
      data.close()
      postMessage(finished, { transfer: [finished] })
    })
    // The page hears only of errors that nobody has caught.
    .catch(reportError)
})
