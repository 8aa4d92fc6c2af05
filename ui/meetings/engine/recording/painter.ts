// Paints a meeting for its recording, picture by picture.
import { currentScene, RECORDING, type Box, type Cell } from '#ui/meetings/engine/recording/scene.ts'

const CORNER = 10
/** How far a label stands above the lower edge of a film in the strip. */
const STRIP_LABEL_INSET = 12
/** The height of the card that stands for somebody without a picture, as a part of its width. */
const CARD_SHAPE = 0.55
const FONT = "'Inter Variable', sans-serif"
const Colour = { ground: '#000', card: '#fcfcfc', disc: '#bcc3d1', text: '#fff', label: 'rgb(0 0 0 / 84%)' }

export interface Painter {
  readonly canvas: HTMLCanvasElement
  paint(): void
  stop(): void
}

/** Gives the initials of a name, and none for the number of somebody who has dialled in. */
const initialsOf = (name: string) =>
  (/\p{L}/u.test(name) ? name.split(' ') : [])
    .flatMap(([letter]) => letter ?? [])
    .join('')
    .toUpperCase()

/** Gives the largest place of that shape in the middle of the box. */
export function fit({ x, y, width, height }: Box, shape: { width: number; height: number }): Box {
  const scale = Math.min(width / shape.width, height / shape.height)
  const [own, tall] = [shape.width * scale, shape.height * scale]
  return { x: x + (width - own) / 2, y: y + (height - tall) / 2, width: own, height: tall }
}

export function createPainter(): Painter {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, RECORDING)
  const context = canvas.getContext('2d', { alpha: false })
  if (!context) throw new Error('Nothing can be drawn')
  /** One player for each film that was in the last picture. */
  let players = new Map<MediaStream, HTMLVideoElement>()

  function play(film: MediaStream): HTMLVideoElement {
    const player = document.createElement('video')
    player.muted = true
    player.srcObject = film
    // Playing fails when the film ends before its first picture, and then there is nothing to show.
    player.play().catch(() => undefined)
    return player
  }

  function showOnly(films: readonly MediaStream[]): void {
    const before = players
    players = new Map(films.map((film) => [film, before.get(film) ?? play(film)]))
    for (const [film, player] of before) if (!players.has(film)) player.srcObject = null
  }

  return {
    canvas,
    paint() {
      const cells = currentScene()
      showOnly(cells.flatMap(({ film }) => (film?.active ? film : [])))
      context.fillStyle = Colour.ground
      context.fillRect(0, 0, canvas.width, canvas.height)
      for (const cell of cells) paintCell(context, cell, cell.film ? players.get(cell.film) : undefined)
    },
    stop: () => showOnly([]),
  }
}

function paintCell(
  context: CanvasRenderingContext2D,
  cell: Cell,
  player: HTMLVideoElement | undefined,
): void {
  const { box, label, labelBelowTop, isStretched } = cell
  let place = fit(box, { width: 1, height: CARD_SHAPE })
  if (player && player.readyState >= player.HAVE_CURRENT_DATA) {
    const { videoWidth: width, videoHeight: height } = player
    place = isStretched ? box : fit(box, { width, height })
    paintFilm(context, player, place)
  } else paintCard(context, place, cell)
  const bottom = place.y + place.height - (isStretched ? STRIP_LABEL_INSET : CORNER)
  if (label)
    paintLabel(context, label, place, labelBelowTop ? Math.min(place.y + labelBelowTop, bottom) : bottom)
}

function clipTo(context: CanvasRenderingContext2D, { x, y, width, height }: Box, corner: number): void {
  context.beginPath()
  context.roundRect(x, y, width, height, corner)
}

function paintFilm(context: CanvasRenderingContext2D, player: HTMLVideoElement, place: Box): void {
  context.save()
  clipTo(context, place, CORNER)
  context.clip()
  context.drawImage(player, place.x, place.y, place.width, place.height)
  context.restore()
}

function paintCard(context: CanvasRenderingContext2D, place: Box, { name, initials }: Cell): void {
  const { x, y, width, height } = place
  context.fillStyle = Colour.card
  clipTo(context, place, CORNER)
  context.fill()
  context.fillStyle = Colour.disc
  context.beginPath()
  context.arc(x + width / 2, y + height / 2, initials.radius, 0, 2 * Math.PI)
  context.fill()
  context.fillStyle = Colour.text
  context.font = `${initials.size}px ${FONT}`
  context.textAlign = 'center'
  context.textBaseline = 'middle'
  context.fillText(initialsOf(name), x + width / 2, y + height / 2, 1.6 * initials.radius)
}

/** Paints a name. A long one is narrowed, since the next film would cover its end. */
function paintLabel(context: CanvasRenderingContext2D, label: string, { x, width }: Box, y: number): void {
  context.font = `16px ${FONT}`
  context.textAlign = 'left'
  context.textBaseline = 'middle'
  context.fillStyle = Colour.label
  const wide = Math.min(context.measureText(label).width, width - 30)
  clipTo(context, { x: x + 5, y: y - 15, width: wide + 20, height: 20 }, 3)
  context.fill()
  context.fillStyle = Colour.text
  context.fillText(label, x + 15, y - 5, wide)
}
