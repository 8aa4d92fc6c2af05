// Lets pages capture a window by its id, as in Electron. Chromium allows that to no page, but its own picker can be made to
// choose by itself: whatever bears a mark in its title.
import type { Link } from '#electron-local/worlds.ts'

const MARK = ' [shared]'

/** The channel on which a page has a window marked while it asks for its picture. */
export const MARKING = 'electron-local-marking'

export const CHOOSE_MARKED = `--auto-select-tab-capture-source-by-title=${MARK}`

/** An expression that marks a window when its page runs it, or takes the mark away. */
export const markTitle = (isMarked: boolean): string =>
  `document.title = document.title.replace('${MARK}', '')${isMarked ? ` + '${MARK}'` : ''}`

interface DesktopWish {
  video?: { mandatory?: { chromeMediaSourceId?: string } }
}

/** Gives a page Electron's way to capture a window. The function runs as text in the page's world. */
function teachCapture(link: Link): void {
  const { mediaDevices } = navigator as Partial<Navigator>
  if (!mediaDevices) return
  const getUserMedia = mediaDevices.getUserMedia.bind(mediaDevices)
  mediaDevices.getUserMedia = async (wish) => {
    const id = (wish as DesktopWish | undefined)?.video?.mandatory?.chromeMediaSourceId
    if (!id) return getUserMedia(wish)
    await link.call(id, true)
    try {
      // The browser's own function is called, since the program has put another in its place. It also offers the
      // calling window.
      const options = { video: true, selfBrowserSurface: 'include' } as DisplayMediaStreamOptions
      return await MediaDevices.prototype.getDisplayMedia.call(mediaDevices, options)
    } finally {
      await link.call(id, false)
    }
  }
}

/** @param link an expression for the page's end of the link between the two worlds */
export const captureScript = (link: string): string => `(${String(teachCapture)})(${link})`
