// Where a context menu stands: at its point, on the side that has room, and always within the window.

/** The least room in pixels between a menu and the window's edge. */
const MARGIN = 4

export interface Size {
  width: number
  height: number
}

export interface Anchor {
  x: number
  y: number
  /** The menu opens above the point, where it fits. */
  upward?: boolean
  /** The point is the middle of the menu's edge and not its corner. */
  centred?: boolean
}

export function placeMenu(
  anchor: Anchor,
  { width, height }: Size,
  room: Size,
): { left: number; top: number } {
  const { x, y, upward, centred } = anchor
  const fitsRight = x + width <= room.width - MARGIN
  const left = centred ? x - width / 2 : fitsRight ? x : x - width

  const fitsUp = y - height >= MARGIN
  const fitsDown = y + height <= room.height - MARGIN
  const goesUp = fitsUp === fitsDown ? (fitsUp ? upward : y > room.height - y) : fitsUp

  return {
    left: within(left, room.width - width),
    top: within(goesUp ? y - height : y, room.height - height),
  }
}

const within = (position: number, spare: number) => Math.max(MARGIN, Math.min(position, spare - MARGIN))
