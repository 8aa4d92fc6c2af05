// The dialogs that any screen may open. A new one is a line here.
import type { Component } from 'vue'

export interface AppDialog {
  /** Whether it has something to show. From the first time on it stays mounted, and opens and closes by itself. */
  isWanted: () => unknown
  load: () => Promise<Component>
}

export const dialogs: Record<string, AppDialog> = {}
