// What holds for the page of every window, whoever it comes from.
import type { WebPreferences } from 'electron'

export const PAGE_PREFERENCES: WebPreferences = {
  contextIsolation: true,
  sandbox: true,
  nodeIntegration: false,
  // macOS checks the spelling by itself. Elsewhere Chromium would fetch dictionaries from a foreign server, and no menu
  // offers corrections.
  spellcheck: process.platform === 'darwin',
}
