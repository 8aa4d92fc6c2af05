// `screen` and `nativeTheme`: the displays, and whether the desktop is dark. Chromium tells both through a page.
import type { Display, NativeTheme, Screen } from 'electron'
import { EventEmitter } from 'node:events'
import type { Session } from '#electron-local/chromium/connection.ts'
import type { ScreenInfo } from '#electron-local/chromium/protocol.ts'

let displays: Display[] = []

export const screen: Pick<Screen, 'getAllDisplays'> = { getAllDisplays: () => displays }

class LocalTheme extends EventEmitter<{ updated: [] }> implements Pick<NativeTheme, 'shouldUseDarkColors'> {
  shouldUseDarkColors = false
}

export const nativeTheme = new LocalTheme()

export function updateTheme(dark: boolean): void {
  if (dark === nativeTheme.shouldUseDarkColors) return
  nativeTheme.shouldUseDarkColors = dark
  nativeTheme.emit('updated')
}

export async function readDesktop(page: Session): Promise<void> {
  const [screens, dark] = await Promise.all([
    // Browsers before 2025 don't know this; windows then open where the browser puts them.
    page.send('Emulation.getScreenInfos').catch(() => ({ screenInfos: [] })),
    page.send('Runtime.evaluate', { expression: "matchMedia('(prefers-color-scheme: dark)').matches" }),
  ])
  displays = screens.screenInfos.map(asDisplay)
  nativeTheme.shouldUseDarkColors = dark.result.value === true
}

const asDisplay = (info: ScreenInfo) =>
  ({
    id: Number(info.id),
    bounds: { x: info.left, y: info.top, width: info.width, height: info.height },
    workArea: { x: info.availLeft, y: info.availTop, width: info.availWidth, height: info.availHeight },
    scaleFactor: info.devicePixelRatio,
  }) as Display
