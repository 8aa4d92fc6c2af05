// Debian's Kamailio on the loopback interface: a SIP server that isn't ours, and knows nothing of the client proxy.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { connect, createServer, type AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { WebSocketRoute } from 'playwright-core'
import { onTestFailed, onTestFinished, vi } from 'vitest'
import { WebSocket } from 'ws'
import { KAMAILIO } from '#scripts/systemPackages.ts'

/** Calls out come from 127.0.0.1, and would sooner or later take the port that was found free here. */
const ADDRESS = '127.0.0.2'

/**
 * Runs until the test ends. Gives what leads a page's SIP connection there.
 * @param secrets by extension
 */
export async function startKamailio(
  secrets: Record<string, string>,
): Promise<(page: WebSocketRoute) => void> {
  const port = await freePort()
  const folder = mkdtempSync(join(tmpdir(), 'varnok-kamailio-'))
  const configuration = join(import.meta.dirname, 'kamailio.cfg')
  const SECRETS = Object.entries(secrets)
    .map((entry) => entry.join('='))
    .join(';')
  const server = spawn(KAMAILIO, ['-DD', '-f', configuration, '-l', `tcp:${ADDRESS}:${port}`, '-Y', folder], {
    env: { SECRETS },
    stdio: ['ignore', 'ignore', 'pipe'],
  })
  let said = ''
  server.stderr.on('data', (text: Buffer) => (said += text.toString()))
  onTestFailed(() => console.error(`Kamailio said:\n${said}`))
  const ended = once(server, 'exit')
  onTestFinished(async () => {
    server.kill()
    await ended
    rmSync(folder, { recursive: true })
  })
  await vi.waitFor(() => once(connect(port, ADDRESS).end(), 'connect'))

  return (page) => {
    const socket = new WebSocket(`ws://${ADDRESS}:${port}`, 'sip')
    const opened = new Promise((resolve) => socket.once('open', resolve))
    page.onMessage((message) => void opened.then(() => socket.send(message)))
    page.onClose(() => socket.terminate())
    socket.on('message', (message: Buffer) => page.send(message.toString()))
    socket.on('error', () => void page.close())
  }
}

async function freePort(): Promise<number> {
  const probe = createServer().listen(0, ADDRESS)
  await once(probe, 'listening')
  const { port } = probe.address() as AddressInfo
  await once(probe.close(), 'close')
  return port
}
