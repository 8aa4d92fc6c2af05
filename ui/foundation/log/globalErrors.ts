// The last resort for errors that nobody handled: they end in the log, and the page carries on.
import type { App } from 'vue'
import { logger } from '#ui/foundation/logger.ts'

let isSetUp = false

export function setupGlobalErrorHandlers(): void {
  if (isSetUp) return
  isSetUp = true
  addEventListener('error', ({ message, filename, lineno, colno, error }: ErrorEvent) => {
    // Browsers report a resize that takes two frames to settle; nothing is wrong then.
    if (message.startsWith('ResizeObserver loop')) {
      logger.app.debug('ResizeObserver loop (benign)', { message })
      return
    }
    const stack = error instanceof Error ? error.stack : undefined
    logger.app.error('Uncaught error', { message, filename, lineno, colno, stack })
  })
  addEventListener('unhandledrejection', ({ reason }: PromiseRejectionEvent) => {
    const data =
      reason instanceof Error ? { message: reason.message, stack: reason.stack } : { message: String(reason) }
    logger.app.error('Unhandled promise rejection', data)
  })
}

/** Vue tells nobody but the console what fails in a component; from now on it counts as an uncaught error. */
export function reportComponentErrors(app: App): void {
  app.config.errorHandler = (error) => reportError(error)
}
