// `nativeImage` and `desktopCapturer`: pictures as PNG data, and what can be shared. Chromium tells no program about the
// windows of others, so only our own are on offer.
import type {
  DesktopCapturer,
  DesktopCapturerSource,
  NativeImage,
  nativeImage as ElectronImage,
} from 'electron'
import { readFileSync } from 'node:fs'
import { BrowserWindow } from '#electron-local/browserWindow.ts'
import type { Page } from '#electron-local/chromium/process.ts'
import { MARKING, markTitle } from '#electron-local/capture.ts'
import { ipcMain } from '#electron-local/ipc.ts'

function fromPng(png: Buffer): NativeImage {
  const picture: Pick<NativeImage, 'toDataURL' | 'getSize'> = {
    toDataURL: () => `data:image/png;base64,${png.toString('base64')}`,
    getSize: () => ({ width: png.readUInt32BE(16), height: png.readUInt32BE(20) }),
  }
  return picture as NativeImage
}

export const nativeImage: Pick<typeof ElectronImage, 'createFromDataURL' | 'createFromPath'> = {
  createFromDataURL: (address) => fromPng(Buffer.from(address.slice(address.indexOf(',') + 1), 'base64')),
  createFromPath: (path) => fromPng(readFileSync(path)),
}

const idOf = ({ targetId }: Page) => `window:${targetId}`

export const desktopCapturer: Pick<DesktopCapturer, 'getSources'> = {
  getSources: ({ thumbnailSize = { width: 150, height: 150 } }) =>
    Promise.all(
      BrowserWindow.getAllWindows()
        // A minimised window draws no picture until it is restored, and all others would wait for it.
        .filter((window) => window.isVisible() && !window.isMinimized())
        .map(async ({ webContents }) => {
          const page = await webContents.page
          const { session } = page
          const { cssVisualViewport: view } = await session.send('Page.getLayoutMetrics')
          const [width, height] = [view.clientWidth, view.clientHeight]
          const scale = Math.min(1, thumbnailSize.width / width, thumbnailSize.height / height)
          const clip = { x: 0, y: 0, width, height, scale }
          const { data } = await session.send('Page.captureScreenshot', { format: 'png', clip })
          return {
            id: idOf(page),
            name: await webContents.readTitle(),
            thumbnail: nativeImage.createFromDataURL(`data:image/png;base64,${data}`),
          } as DesktopCapturerSource
        }),
    ),
}

ipcMain.handle(MARKING, async (_event, id: string, isMarked: boolean) => {
  // A window that hasn't been shown yet has no page, and may never get one.
  for (const { webContents } of BrowserWindow.getAllWindows())
    if (webContents.opened && id === idOf(webContents.opened)) await webContents.evaluate(markTitle(isMarked))
})
