// How wide the sidebar at the right of the page is now, for what floats beside it; 0 without one.
import { ref } from 'vue'

export const rightSidebarWidth = ref(0)
