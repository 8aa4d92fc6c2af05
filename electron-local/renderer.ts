export const contextBridge = { exposeInMainWorld() {} }
