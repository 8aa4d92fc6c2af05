// The page's dispatcher of proxy frames, with receivers that do nothing but count: for the benchmark of the link.
import '#ui/testing/store.ts'
import { CvproxyManager } from '#ui/session/cvproxyManager.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import type { Engines } from '#ui/state/engines/ports.ts'

let count = 0
export const taken = (): number => count

const receiver = new Proxy({}, { get: (_, name) => (name === 'isSyncing' ? false : () => count++) })
const names: (keyof Engines)[] = ['callManager', 'callPopup', 'chat', 'conferencing', 'sms']
for (const name of names) registerEngine(name, receiver as never)

export const dispatch = (text: string): void => CvproxyManager.handleResponse(text)
