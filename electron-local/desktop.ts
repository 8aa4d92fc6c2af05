// `screen` and `nativeTheme`: the displays, and whether the desktop is dark. Chromium tells both through a page.
import type { Display, NativeTheme, Screen } from 'electron'
import { EventEmitter } from 'node:events'
import type { Session } from '#electron-local/chromium/connection.ts'
import type { ScreenInfo } from '#electron-local/chromium/protocol.ts'

let displays: Display[] = []

export const screen: Pick<Screen, 'getAllDisplays'> = { getAllDisplays: () => displays }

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
  // Browsers before 2025 don't know this; windows then open where the browser puts them.
  const { screenInfos } = await page.send('Emulation.getScreenInfos').catch(() => ({ screenInfos: [] }))
  displays = screenInfos.map(asDisplay)
}

const asDisplay = (info: ScreenInfo) =>
  ({
    id: Number(info.id),
    bounds: { x: info.left, y: info.top, width: info.width, height: info.height },
    workArea: { x: info.availLeft, y: info.availTop, width: info.availWidth, height: info.availHeight },
    scaleFactor: info.devicePixelRatio,
  }) as Display
