// @vitest-environment happy-dom
// Errors that nobody handled end in the log, the harmless ones quietly, and each of them once.
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { reportComponentErrors, setupGlobalErrorHandlers } from '#ui/foundation/log/globalErrors.ts'
import { logger, LogLevel } from '#ui/foundation/logger.ts'

test('uncaught errors and rejections are logged', () => {
  logger.setMinLevel(LogLevel.DEBUG)
  setupGlobalErrorHandlers()
  setupGlobalErrorHandlers()
  const error = new Error('broken')
  window.dispatchEvent(new ErrorEvent('error', { message: 'ResizeObserver loop completed' }))
  window.dispatchEvent(new ErrorEvent('error', { message: 'Uncaught broken', lineno: 7, error }))
  for (const reason of [error, 404])
    window.dispatchEvent(Object.assign(new Event('unhandledrejection'), { reason }))
  expect(logger.getEntries('app')).toMatchObject([
    { level: LogLevel.DEBUG, message: 'ResizeObserver loop (benign)' },
    { level: LogLevel.ERROR, message: 'Uncaught error', data: { lineno: 7, stack: error.stack } },
    { message: 'Unhandled promise rejection', data: { message: 'broken', stack: error.stack } },
    { message: 'Unhandled promise rejection', data: { message: '404' } },
  ])
})

test('what fails in a component is logged too', () => {
  vi.stubGlobal('reportError', (error: Error) =>
    window.dispatchEvent(new ErrorEvent('error', { message: error.message, error })),
  )
  setupGlobalErrorHandlers()
  logger.clear()
  const fail = () => {
    throw new Error('no such chat')
  }
  const app = createApp({ render: fail })
  reportComponentErrors(app)
  app.mount(document.createElement('div'))
  expect(logger.getEntries('app')).toMatchObject([
    { message: 'Uncaught error', data: { message: 'no such chat' } },
  ])
})
