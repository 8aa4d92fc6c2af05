// The screens and windows that a meeting can share, each with a picture of the moment.
import { desktopCapturer } from 'electron'
import type { ScreenSource } from '#host/types/app.ts'

export async function getScreenSources(): Promise<ScreenSource[]> {
  const sources = await desktopCapturer.getSources({
    types: ['screen', 'window'],
    thumbnailSize: { width: 1920, height: 1080 },
  })
  return sources.map(({ id, name, thumbnail }) => ({
    id,
    name,
    thumbnail: thumbnail.toDataURL(),
    ...thumbnail.getSize(),
  }))
}
