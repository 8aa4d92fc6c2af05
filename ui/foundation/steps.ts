// Runs things that must all happen, whatever becomes of one of them: neither the start nor the end of a session may stop
// half way.
import { logger } from '#ui/foundation/logger.ts'

export function runAll(steps: readonly (() => unknown)[]): void {
  const report = (error: unknown) => logger.cvproxy.error('A step failed', { error: String(error) })
  for (const step of steps)
    try {
      Promise.resolve(step()).catch(report)
    } catch (error) {
      report(error)
    }
}
