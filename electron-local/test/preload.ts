// The preload script of the tests' program.
import { contextBridge, ipcRenderer } from 'electron'

contextBridge.exposeInMainWorld('bridge', {
  echo: (...args: unknown[]) => ipcRenderer.invoke('echo', ...args) as Promise<unknown>,
  open: () => ipcRenderer.invoke('open') as Promise<unknown>,
  fail: () => ipcRenderer.invoke('fail') as Promise<unknown>,
  push: (...args: unknown[]) => ipcRenderer.send('push', ...args),
  onPush: (callback: (...args: unknown[]) => void) => {
    // Drops the event, so the page gets only the arguments. The returned function must remove this
    // very wrapper: `callback` itself was never registered, and removing it would leave the
    // listener in place.
    const listener = (_event: unknown, ...args: unknown[]) => callback(...args)
    ipcRenderer.on('push', listener)
    return () => void ipcRenderer.removeListener('push', listener)
  },
})
