// The entry of the log viewer's own window.
import '#ui/shell/theme/index.css'
import { createApp } from 'vue'
import LogViewerPopup from '#ui/foundation/logViewer/LogViewerPopup.vue'

createApp(LogViewerPopup).mount('#app')
