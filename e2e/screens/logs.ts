// The log, in the main window and in a window of its own.
import type { Screen, Screens } from '#e2e/screens.ts'

const logAt =
  (path: string): Screen =>
  async (stage) => {
    const { page } = await stage.desktop('nora', { storage: { 'log-verbose': 'true' } })
    await page.goto(new URL(path, page.url()).href)
    await page.getByRole('log').locator('time').first().waitFor()
    return page
  }

export default {
  logs: logAt('/help/logs'),
  'log-viewer': logAt('/log-viewer.html'),
} satisfies Screens
