// Where the page's small named stores live. They work from anywhere, also before the page is mounted.
import { createPinia, setActivePinia } from 'pinia'

export const pinia = createPinia()
setActivePinia(pinia)
