// What the host imports as `electron`, on Node and an installed Chromium, Chrome or Edge.
export { app } from '#electron-local/app.ts'
export { BrowserWindow } from '#electron-local/browserWindow.ts'
export { nativeTheme, screen } from '#electron-local/desktop.ts'
export { ipcMain } from '#electron-local/ipc.ts'
export { powerMonitor } from '#electron-local/powerMonitor.ts'
export { protocol } from '#electron-local/protocol.ts'
export { safeStorage } from '#electron-local/safeStorage.ts'
export { shell } from '#electron-local/shell.ts'
