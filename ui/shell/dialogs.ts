// The dialogs that any screen may open. A new one is a line here.
import type { Component } from 'vue'
import { useModalsStore } from '#ui/state/modals.ts'

export interface AppDialog {
  /** Whether it has something to show. From the first time on it stays mounted, and opens and closes by itself. */
  isWanted: () => unknown
  load: () => Promise<Component>
}

export const dialogs: Record<string, AppDialog> = {
  UpdateReleaseNotesModal: {
    isWanted: () => useModalsStore().updateReleaseNotesModalOpen,
    load: () => import('#ui/shell/notices/UpdateReleaseNotesModal.vue'),
  },
}
