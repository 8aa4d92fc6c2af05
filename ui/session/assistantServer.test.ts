// @vitest-environment happy-dom
// The host's server for assistants follows the last wish, however fast they come.
import '#ui/testing/desktopPage.ts'
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { startMcpServer, stopMcpServer } from '#ui/session/assistantServer.ts'

test('a start that a stop has overtaken ends, and the one after it counts', async () => {
  let isRunning = false
  Object.assign(desktopAPI!, {
    // The host answers late, as when it has to make a token first.
    mcpSetAuthEnabled: vi.fn(() => new Promise((resolve) => setTimeout(resolve))),
    enableMcpServer: () => Promise.resolve(void (isRunning = true)),
    disableMcpServer: () => Promise.resolve(void (isRunning = false)),
  })
  await Promise.all([startMcpServer(), stopMcpServer()])
  expect(isRunning).toBe(false)
  vi.mocked(desktopAPI!.mcpSetAuthEnabled).mockRejectedValueOnce(new Error('No place for a secret'))
  await Promise.all([startMcpServer(), stopMcpServer(), startMcpServer()])
  expect(isRunning).toBe(true)
})
