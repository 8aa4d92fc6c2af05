// A virtual display on which a test opens real windows.
import { spawn } from 'node:child_process'
import { once } from 'node:events'

export async function openDisplay(): Promise<{ name: string; close(): void }> {
  // Xvfb picks a free number and writes it to the file descriptor it is given.
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const [number] = (await once(server.stdio[3] ?? server, 'data')) as [Buffer]
  return { name: `:${number.toString().trim()}`, close: () => void server.kill() }
}
