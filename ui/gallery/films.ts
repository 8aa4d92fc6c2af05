// Moving pictures without a camera: what the people of the gallery's meeting send.

const WIDTH = 320
const HEIGHT = 180

export interface Film {
  readonly stream: MediaStream
  stop(): void
}

/** A disc on the person's colour that goes round. */
export function film(hue: number, framesPerSecond = 10): Film {
  const canvas = document.createElement('canvas')
  canvas.width = WIDTH
  canvas.height = HEIGHT
  const context = canvas.getContext('2d')
  const stream = canvas.captureStream(framesPerSecond)
  let frame = 0
  function draw() {
    if (!context) return
    const angle = (frame++ / framesPerSecond) * 2
    context.fillStyle = `hsl(${hue} 35% 45%)`
    context.fillRect(0, 0, WIDTH, HEIGHT)
    context.fillStyle = `hsl(${hue} 55% 75%)`
    context.beginPath()
    context.arc(WIDTH / 2 + 60 * Math.cos(angle), HEIGHT / 2 + 30 * Math.sin(angle), 36, 0, 7)
    context.fill()
  }
  draw()
  const timer = setInterval(draw, 1000 / framesPerSecond)
  return {
    stream,
    stop() {
      clearInterval(timer)
      for (const track of stream.getTracks()) track.stop()
    },
  }
}
