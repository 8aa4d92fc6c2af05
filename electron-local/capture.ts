// Lets pages capture a window by its id, as in Electron. Chromium allows that to no page, but its own picker can be made to
// choose by itself: whatever bears a mark in its title.
import type { Link } from '#electron-local/worlds.ts'

const MARK = ' [shared]'

/** On which a page has a window marked while it asks for it. */
export const MARKING = 'electron-local-marking'

export const CHOOSE_MARKED = `--auto-select-tab-capture-source-by-title=${MARK}`

/** An expression for the page of a window. */
export const markTitle = (isMarked: boolean): string =>
  `document.title = document.title.replace('${MARK}', '')${isMarked ? ` + '${MARK}'` : ''}`

interface DesktopWish {
  video?: { mandatory?: { chromeMediaSourceId?: string } }
}

/** Runs as text in the page's world. */
function teachCapture(link: Link): void {
  const { mediaDevices } = navigator as Partial<Navigator>
  if (!mediaDevices) return
  const getUserMedia = mediaDevices.getUserMedia.bind(mediaDevices)
  mediaDevices.getUserMedia = async (wish) => {
    const id = (wish as DesktopWish | undefined)?.video?.mandatory?.chromeMediaSourceId
    if (!id) return getUserMedia(wish)
    await link.call(id, true)
    try {
      // The program has put its own in the place of the browser's. The calling window is on offer, too.
      const options = { video: true, selfBrowserSurface: 'include' } as DisplayMediaStreamOptions
      return await MediaDevices.prototype.getDisplayMedia.call(mediaDevices, options)
    } finally {
      await link.call(id, false)
    }
  }
}

/** @param link an expression for the page's end of it */
export const captureScript = (link: string): string => `(${String(teachCapture)})(${link})`
