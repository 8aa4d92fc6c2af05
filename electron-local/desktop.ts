// `screen` and `nativeTheme`: the displays, and whether the desktop is dark. Chromium tells both through a page.
import type { Display, NativeTheme, Point, Screen } from 'electron'
import { EventEmitter } from 'node:events'
import type { Session } from '#electron-local/chromium/connection.ts'
import type { ScreenInfo } from '#electron-local/chromium/protocol.ts'

type Members = 'getAllDisplays' | 'getCursorScreenPoint' | 'getDisplayNearestPoint' | 'getPrimaryDisplay'

/** The display that is assumed for browsers from before 2025, which tell of none. */
const usualArea = { x: 0, y: 0, width: 1280, height: 800 }
const usualDisplay = { id: 0, bounds: usualArea, workArea: usualArea, scaleFactor: 1 } as Display

/** All displays, the primary one first. */
let displays: Display[] = []

/** Chromium doesn't tell where the pointer is, nor when a display goes, so nothing here follows them. */
class LocalScreen extends EventEmitter implements Pick<Screen, Members> {
  getAllDisplays(): Display[] {
    return displays
  }

  getPrimaryDisplay(): Display {
    return displays[0] ?? usualDisplay
  }

  getDisplayNearestPoint({ x, y }: Point): Display {
    const gap = (at: number, from: number, length: number) => Math.max(from - at, 0, at - from - length)
    const distance = ({ bounds }: Display) =>
      Math.hypot(gap(x, bounds.x, bounds.width), gap(y, bounds.y, bounds.height))
    return displays.toSorted((a, b) => distance(a) - distance(b))[0] ?? usualDisplay
  }

  getCursorScreenPoint(): Point {
    return { x: 0, y: 0 }
  }
}

export const screen = new LocalScreen()

class LocalTheme extends EventEmitter<{ updated: [] }> implements Pick<NativeTheme, 'shouldUseDarkColors'> {
  /** False until the first page has loaded. */
  shouldUseDarkColors = false
}

export const nativeTheme = new LocalTheme()
let themeKnown = false

export function updateTheme(dark: boolean): void {
  const changed = themeKnown && dark !== nativeTheme.shouldUseDarkColors
  themeKnown = true
  nativeTheme.shouldUseDarkColors = dark
  if (changed) nativeTheme.emit('updated')
}

export async function readDisplays(page: Session): Promise<void> {
  // Browsers from before 2025 don't know this command; windows then open where the browser puts them.
  const { screenInfos } = await page.send('Emulation.getScreenInfos').catch(() => ({ screenInfos: [] }))
  displays = screenInfos.toSorted((a, b) => Number(b.isPrimary) - Number(a.isPrimary)).map(asDisplay)
}

const asDisplay = (info: ScreenInfo) =>
  ({
    id: Number(info.id),
    bounds: { x: info.left, y: info.top, width: info.width, height: info.height },
    workArea: { x: info.availLeft, y: info.availTop, width: info.availWidth, height: info.availHeight },
    scaleFactor: info.devicePixelRatio,
  }) as Display
