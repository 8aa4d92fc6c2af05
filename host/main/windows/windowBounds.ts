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

/** Whether a saved window lies wholly inside the area that a display leaves to windows. */
function windowWithinBounds({ x, y, width, height }: WindowBounds, area: Rectangle): boolean {
  if (typeof x !== 'number' || typeof y !== 'number') return false
  const insideFrom = x >= area.x && y >= area.y
  return insideFrom && x + width <= area.x + area.width && y + height <= area.y + area.height
}

export function getInitialWindowBounds(
  saved?: WindowBounds,
): Pick<WindowBounds, 'width' | 'height' | 'x' | 'y'> {
  if (saved && screen.getAllDisplays().some(({ workArea }) => windowWithinBounds(saved, workArea))) {
    const { width, height, x, y } = saved
    return { width, height, x, y }
  }
  return { width: WindowPreferences.MAIN_WINDOW_WIDTH, height: WindowPreferences.MAIN_WINDOW_HEIGHT }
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

/** Where another profile's window opens at first: off the middle by steps that its name gives, so that it hides no other. */
export function placeOfProfile(profile: string): Pick<WindowBounds, 'x' | 'y'> {
  const [display] = screen.getAllDisplays()
  if (!display) return {}
  const { x, y, width, height } = display.workArea
  const offset = 32 * (1 + (crc32(profile) % 4))
  const centred = (room: number) => Math.max(0, Math.round(room / 2))
  return {
    x: x + centred(width - WindowPreferences.MAIN_WINDOW_WIDTH) + offset,
    y: y + centred(height - WindowPreferences.MAIN_WINDOW_HEIGHT) + offset,
  }
}

/** A trigger that runs the action once, `delay` milliseconds after it was last pulled. */
function debounce(action: () => void, delay: number): () => void {
  let pending: NodeJS.Timeout | undefined
  return () => {
    clearTimeout(pending)
    pending = setTimeout(action, delay)
  }
}
