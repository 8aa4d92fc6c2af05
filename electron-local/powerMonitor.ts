// `powerMonitor`: notices that the machine slept by a clock that jumped, so both events come after it woke up.
// Node can't see the screen being locked; those events never come.
import { EventEmitter } from 'node:events'

export const powerMonitor = new EventEmitter<{
  suspend: []
  resume: []
  'lock-screen': []
  'unlock-screen': []
}>()

const interval = 5000
let last = Date.now()

setInterval(() => {
  const slept = Date.now() - last > 4 * interval
  last = Date.now()
  if (!slept) return
  powerMonitor.emit('suspend')
  powerMonitor.emit('resume')
}, interval).unref()
