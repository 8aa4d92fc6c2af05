// `nativeImage` and `desktopCapturer`: pictures as PNG data, and what can be shared. Chromium tells no program about the
// windows of others, so only our own are on offer.
import type {
  DesktopCapturer,
  DesktopCapturerSource,
  NativeImage,
  nativeImage as ElectronImage,
} from 'electron'
import { BrowserWindow } from '#electron-local/browserWindow.ts'

export const nativeImage: Pick<typeof ElectronImage, 'createFromDataURL'> = {
  createFromDataURL: (address) => {
    const png = Buffer.from(address.slice(address.indexOf(',') + 1), 'base64')
    const picture: Pick<NativeImage, 'toDataURL' | 'getSize'> = {
      toDataURL: () => address,
      getSize: () => ({ width: png.readUInt32BE(16), height: png.readUInt32BE(20) }),
    }
    return picture as NativeImage
  },
}

export const desktopCapturer: Pick<DesktopCapturer, 'getSources'> = {
  getSources: ({ thumbnailSize = { width: 150, height: 150 } }) =>
    Promise.all(
      BrowserWindow.getAllWindows().map(async ({ webContents }) => {
        const { targetId, session } = await webContents.page
        const { cssVisualViewport: view } = await session.send('Page.getLayoutMetrics')
        const [width, height] = [view.clientWidth, view.clientHeight]
        const scale = Math.min(1, thumbnailSize.width / width, thumbnailSize.height / height)
        const clip = { x: 0, y: 0, width, height, scale }
        const { data } = await session.send('Page.captureScreenshot', { format: 'png', clip })
        return {
          id: `window:${targetId}`,
          name: await webContents.readTitle(),
          thumbnail: nativeImage.createFromDataURL(`data:image/png;base64,${data}`),
        } as DesktopCapturerSource
      }),
    ),
}
