/*
 * Feeds a connection raw bytes and checks that a listener's error is put off while the answer
 * behind it still arrives.
 */
import { PassThrough } from 'node:stream'
import { expect, test, vi } from 'vitest'
import { Connection } from '#electron-local/chromium/connection.ts'

test('a listener that throws costs no other message', async () => {
  const later = vi.fn<(task: () => void) => void>()
  vi.stubGlobal('queueMicrotask', later)
  const input = new PassThrough()
  const { browser } = new Connection(input, new PassThrough())
  browser.on('Page.loadEventFired', () => {
    throw new Error('on purpose')
  })
  const version = browser.send('Browser.getVersion')
  // The cut falls inside the method name, so this half must wait until the next chunk brings its
  // zero byte.
  input.emit('data', Buffer.from('{"method":"Page.load'))
  input.emit('data', Buffer.from('EventFired"}\0{"id":1,"result":{"product":"1"}}\0'))
  vi.unstubAllGlobals()
  expect(await version).toEqual({ product: '1' })
  expect(later.mock.calls[0]?.[0]).toThrow('on purpose')
})
