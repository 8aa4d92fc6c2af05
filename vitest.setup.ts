// What all tests get: the patience that `expect.poll` has from the configuration, and channels of their own.
import { threadId } from 'node:worker_threads'
import { vi } from 'vitest'

/** By itself Vitest waits for a second, and has no setting for it. */
const PATIENCE = 30_000

const { waitFor, waitUntil } = vi
const withPatience = (options: Parameters<typeof waitFor>[1] = {}) =>
  typeof options === 'number' ? options : { timeout: PATIENCE, ...options }
vi.waitFor = (check, options) => waitFor(check, withPatience(options))
vi.waitUntil = (check, options) => waitUntil(check, withPatience(options))

// Files run beside one another in one process, and Node's channels would join them like the windows of one program.
globalThis.BroadcastChannel = class extends BroadcastChannel {
  constructor(name: string) {
    super(`${threadId} ${name}`)
  }
}
