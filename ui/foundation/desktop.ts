// The bridge to the host, where there is one: the browser edition runs without.
import type { DesktopAPI } from '#host/types/desktopApi.ts'

declare global {
  var desktopAPI: DesktopAPI | undefined
}

export const desktopAPI = globalThis.desktopAPI

/** The page runs inside the desktop program. */
export const isDesktop = desktopAPI !== undefined
