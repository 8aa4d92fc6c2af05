/*
 * Checks that a window without a page and a minimised one hold up neither marking nor the list of
 * sources.
 */
import { expect, test, vi } from 'vitest'
import { BrowserWindow } from '#electron-local/browserWindow.ts'
import { MARKING } from '#electron-local/capture.ts'
import { receive } from '#electron-local/ipc.ts'
import { desktopCapturer } from '#electron-local/pictures.ts'

test('what can be shared waits for no window that was never shown, or is minimised', async () => {
  const hidden = new BrowserWindow({ show: false, skipTaskbar: true })
  const answer = vi.fn()
  const { webContents: sender } = hidden
  vi.spyOn(sender, 'origin', 'get').mockReturnValue('app://page')
  // Importing pictures.ts has registered this channel's handler, which skips windows whose page
  // isn't open instead of waiting.
  void receive(sender, { kind: 'invoke', id: 1, channel: MARKING, args: ['window:1', true] }, answer)
  await vi.waitFor(() => expect(answer).toHaveBeenCalledWith({ kind: 'answer', value: undefined }))
  // Reported as visible, the window can be left out only for being minimised.
  vi.spyOn(hidden, 'isVisible').mockReturnValue(true)
  vi.spyOn(hidden, 'isMinimized').mockReturnValue(true)
  expect(await desktopCapturer.getSources({ types: ['window'] })).toEqual([])
  hidden.destroy()
})
