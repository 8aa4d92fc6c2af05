// What is shared by those who show lists that may be long.
import { defineAsyncComponent } from 'vue'

/** From this number of rows on only those in view exist. */
export const LONG_LIST = 200

/** Loaded with the first long list. */
export const VirtualRows = defineAsyncComponent(() => import('#ui/kit/lists/VirtualRows.vue'))

export interface RowsHandle {
  /** Of a long list: brings a row into being and into view. */
  scrollTo: (index: number) => void
}

export interface VirtualRowsHandle extends RowsHandle {
  scrollToEnd: () => void
}
