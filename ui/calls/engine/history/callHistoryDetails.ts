// The call of the history whose other party the user looks at.
import { defineStore } from 'pinia'
import type { CallHistoryItem } from '#ui/calls/records/callHistoryItem.ts'

interface CallHistoryDetailsState {
  selectedItem: CallHistoryItem | null
  /** Counts the choices, so that choosing the same call again is noticed. */
  selectTrigger: number
}

export const useCallHistoryDetailsStore = defineStore('callHistoryDetails', {
  ends: 'user',
  state: (): CallHistoryDetailsState => ({ selectedItem: null, selectTrigger: 0 }),
  actions: {
    selectItem(item: CallHistoryItem) {
      this.selectedItem = item
      this.selectTrigger++
    },
    clearState() {
      this.selectedItem = null
    },
  },
})
