// Sizes of the host's windows, and the placement that a window keeps from one run to the next.
import { screen, type BrowserWindow, type Rectangle } from 'electron'
import { crc32 } from 'node:zlib'

export const WindowPreferences = {
  MAIN_WINDOW_WIDTH: 1280,
  MAIN_WINDOW_HEIGHT: 800,
  MAIN_WINDOW_MIN_WIDTH: 854,
  MAIN_WINDOW_MIN_HEIGHT: 550,
  CHILD_WINDOW_HEIGHT: 680,
  MEETING_INVITE_WINDOW_WIDTH: 530,
  MEETING_INVITE_WINDOW_HEIGHT: 200,
  PRESENCE_STATUS_WINDOW_WIDTH: 500,
  PRESENCE_STATUS_WINDOW_HEIGHT: 430,
  EULA_WINDOW_WIDTH: 700,
  EULA_WINDOW_HEIGHT: 560,
} as const

export interface WindowBounds {
  width: number
  height: number
  x?: number
  y?: number
  isMaximized?: boolean
  isFullScreen?: boolean
}

/**
 * The title bar and the edges around a window. On Linux they stand outside its bounds, and nothing tells their size before
 * the window is there, so there is room for a high bar.
 */
const FRAME = process.platform === 'linux' ? { bar: 40, edge: 6 } : { bar: 0, edge: 0 }

/** How far a window stands off another one that it must not hide. */
const STEP = 32

/** Whether a saved window lies wholly inside the area that a display leaves to windows. */
function windowWithinBounds({ x, y, width, height }: WindowBounds, area: Rectangle): boolean {
  if (typeof x !== 'number' || typeof y !== 'number') return false
  // Nobody could move a window whose title bar lies above the edge. Some bars are low, so a part of the room is enough.
  const insideFrom = x >= area.x && y >= area.y + FRAME.bar / 4
  return insideFrom && x + width <= area.x + area.width && y + height <= area.y + area.height
}

/** @param steps how far off the middle the window opens where it has no place yet */
export function getInitialWindowBounds(
  saved?: WindowBounds,
  steps = 0,
): Pick<WindowBounds, 'width' | 'height' | 'x' | 'y'> {
  if (saved && screen.getAllDisplays().some(({ workArea }) => windowWithinBounds(saved, workArea))) {
    const { width, height, x, y } = saved
    return { width, height, x, y }
  }
  const { MAIN_WINDOW_WIDTH: width, MAIN_WINDOW_HEIGHT: height } = WindowPreferences
  return inTheMiddle({ width, height }, steps)
}

/**
 * A place in the middle of the primary display, no larger than leaves the title bar and all edges in reach. Each step
 * goes down and to the right; where that has no room, the window is smaller.
 */
export function inTheMiddle({ width = 800, height = 600 }: Partial<Rectangle>, steps = 0): Rectangle {
  const { workArea } = screen.getPrimaryDisplay()
  const room = {
    x: workArea.x + FRAME.edge,
    y: workArea.y + FRAME.bar,
    width: workArea.width - 2 * FRAME.edge,
    height: workArea.height - FRAME.bar - FRAME.edge,
  }
  const off = steps * STEP
  const left = Math.max(0, Math.round((room.width - width) / 2)) + off
  const top = Math.max(0, Math.round((room.height - height) / 2)) + off
  return {
    x: room.x + left,
    y: room.y + top,
    width: Math.min(width, room.width - left),
    height: Math.min(height, room.height - top),
  }
}

/** Calls `keep` whenever the window has come to rest in another place, size or state. */
export function keepBounds(window: BrowserWindow, keep: (bounds: WindowBounds) => void): void {
  const save = debounce(() => {
    if (window.isDestroyed()) return
    keep({
      ...window.getNormalBounds(),
      isMaximized: window.isMaximized(),
      isFullScreen: window.isFullScreen(),
    })
  }, 300)
  window.on('resize', save)
  window.on('move', save)
  window.on('maximize', save)
  window.on('unmaximize', save)
  window.on('enter-full-screen', save)
  window.on('leave-full-screen', save)
}

/** A number from 1 to `count` by which what another profile shows stands off what the usual one does. */
export const stepsOfProfile = (profile: string, count: number): number =>
  profile ? 1 + (crc32(profile) % count) : 0

/** A trigger that runs the action once, `delay` milliseconds after it was last pulled. */
function debounce(action: () => void, delay: number): () => void {
  let pending: NodeJS.Timeout | undefined
  return () => {
    clearTimeout(pending)
    pending = setTimeout(action, delay)
  }
}
