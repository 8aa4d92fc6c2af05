// How many tiles the grid has side by side, how large they are, and which people are on its pages.

const MAX_PARTICIPANTS_IN_GRID = 11

const shapes = [
  { upTo: 1, rows: 1, columns: 1 },
  { upTo: 2, rows: 1, columns: 2 },
  { upTo: 4, rows: 2, columns: 2 },
  { upTo: 6, rows: 2, columns: 3 },
  { upTo: 9, rows: 3, columns: 3 },
]

export const gridShape = (tiles: number): { rows: number; columns: number } =>
  shapes.find(({ upTo }) => tiles <= upTo) ?? { rows: 3, columns: 4 }

/** The distance between two tiles. */
export const GAP = 10
/**
 * The height of a name that stands below its tile, with its distance. On a tile lower than `LOW`, a name would hide half
 * of the face.
 */
const NAME_HEIGHT = 18
const LOW = 80
/** The grid takes another shape than the usual one only where that makes the tiles larger by this factor. */
const WORTH = 1.2

interface Grid {
  rows: number
  columns: number
  tileWidth: number
  /** 0 where the names lie on the tiles. */
  nameHeight: number
}

/** Gives the shape of `gridShape`, except where other rows and columns suit the room far better, as beside a panel. */
export function fitGrid(tiles: number, room: { width: number; height: number }): Grid {
  const shapes = Array.from({ length: tiles }, (_, at) => ({
    rows: Math.ceil(tiles / (at + 1)),
    columns: at + 1,
  }))
  const fit = (nameHeight: number): Grid => {
    const measure = ({ rows, columns }: ReturnType<typeof gridShape>): Grid => {
      const width = (room.width + GAP) / columns - GAP
      const height = (room.height + GAP) / rows - GAP - nameHeight
      return { rows, columns, nameHeight, tileWidth: Math.max(0, Math.min(width, (height * 16) / 9)) }
    }
    const usual = measure(gridShape(tiles))
    const widest = shapes
      .map(measure)
      .reduce((one, other) => (other.tileWidth > one.tileWidth ? other : one), usual)
    return widest.tileWidth > WORTH * usual.tileWidth ? widest : usual
  }
  const grid = fit(0)
  return (grid.tileWidth * 9) / 16 < LOW ? fit(NAME_HEIGHT) : grid
}

/**
 * Who of the others is on a page; the user is on every page beside them. The last page is filled up with people of the
 * page before.
 */
export function gridPage<Person>(others: readonly Person[], wanted: number) {
  const last = Math.max(0, Math.ceil(others.length / MAX_PARTICIPANTS_IN_GRID) - 1)
  const page = Math.min(wanted, last)
  const start = Math.max(
    0,
    Math.min(page * MAX_PARTICIPANTS_IN_GRID, others.length - MAX_PARTICIPANTS_IN_GRID),
  )
  return { page, last, people: others.slice(start, start + MAX_PARTICIPANTS_IN_GRID) }
}
