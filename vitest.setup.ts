// Gives `vi.waitFor` and `vi.waitUntil` the patience that `expect.poll` has from the configuration.
import { vi } from 'vitest'

/** By itself Vitest waits for a second, and has no setting for it. */
const PATIENCE = 30_000

const { waitFor, waitUntil } = vi
const withPatience = (options: Parameters<typeof waitFor>[1] = {}) =>
  typeof options === 'number' ? options : { timeout: PATIENCE, ...options }
vi.waitFor = (check, options) => waitFor(check, withPatience(options))
vi.waitUntil = (check, options) => waitUntil(check, withPatience(options))
