// The screen that was chosen in the program's own picker is what gets captured.
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MeetingSession } from '#ui/state/engines/meetingSession.ts'

const getUserMedia = vi.fn<(wanted: unknown) => Promise<object>>(() => Promise.resolve({}))

/** The page as it starts on a platform. */
async function start(platform: string, mediaDevices?: object) {
  const listen = () => () => undefined
  vi.stubGlobal('desktopAPI', {
    platform,
    setLogVerbose: listen,
    onLogSetVerbose: listen,
    onLogCleared: listen,
  })
  vi.stubGlobal('navigator', { mediaDevices })
  vi.resetModules()
  const { registerEngine } = await import('#ui/state/engines/engines.ts')
  const { getDisplayMediaDesktop } = await import('#ui/app/screenCapture.ts')
  const choose = (id?: string) =>
    registerEngine('meetingSession', { selectedSource: id ? { id } : null } as MeetingSession)
  return { getDisplayMediaDesktop, choose }
}

beforeEach(() => getUserMedia.mockClear())
afterEach(() => vi.unstubAllGlobals())

test.each([
  ['linux', { maxWidth: 1920, maxHeight: 1080 }],
  ['win32', { minWidth: 1920, maxWidth: 1920, minHeight: 1080, maxHeight: 1080 }],
])('on %s the source is captured without sound, at its size', async (platform, size) => {
  const { getDisplayMediaDesktop, choose } = await start(platform, { getUserMedia })
  getDisplayMediaDesktop()
  choose()
  await expect(navigator.mediaDevices.getDisplayMedia()).rejects.toThrow('No source ID provided')
  choose('screen:1')
  await navigator.mediaDevices.getDisplayMedia()
  const source = { chromeMediaSource: 'desktop', chromeMediaSourceId: 'screen:1' }
  expect(getUserMedia.mock.calls).toEqual([[{ audio: false, video: { mandatory: { ...source, ...size } } }]])
})

test('a page that cannot capture stays as it is', async () => {
  const { getDisplayMediaDesktop } = await start('linux')
  expect(getDisplayMediaDesktop).not.toThrow()
})
