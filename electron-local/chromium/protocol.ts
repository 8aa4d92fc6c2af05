// The part of Chromium's debugging protocol that is used here: its commands as functions, its events as lists of arguments.

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

export interface WindowBounds {
  left?: number
  top?: number
  width?: number
  height?: number
  windowState?: WindowState
}

export interface HeaderEntry {
  name: string
  value: string
}

export interface ScreenInfo {
  id: string
  left: number
  top: number
  width: number
  height: number
  availLeft: number
  availTop: number
  availWidth: number
  availHeight: number
  devicePixelRatio: number
  isPrimary: boolean
}

export interface RequestPattern {
  urlPattern?: string
  resourceType?: 'Document'
}

export interface Commands {
  'Browser.close'(): void
  'Browser.getVersion'(): { product: string }
  'Browser.getWindowForTarget'(params: { targetId: string }): { windowId: number; bounds: WindowBounds }
  'Browser.setWindowBounds'(params: { windowId: number; bounds: WindowBounds }): void
  'Emulation.getScreenInfos'(): { screenInfos: ScreenInfo[] }
  'Fetch.continueRequest'(params: { requestId: string }): void
  'Fetch.enable'(params: { patterns: RequestPattern[] }): void
  'Fetch.failRequest'(params: { requestId: string; errorReason: 'Aborted' }): void
  'Fetch.fulfillRequest'(params: {
    requestId: string
    responseCode: number
    responseHeaders: HeaderEntry[]
  }): void
  'Page.addScriptToEvaluateOnNewDocument'(params: { source: string; worldName?: string }): void
  'Page.enable'(): void
  'Page.navigate'(params: { url: string }): { errorText?: string }
  'Page.resetNavigationHistory'(): void
  'Runtime.addBinding'(params: { name: string; executionContextName: string }): void
  'Runtime.enable'(): void
  'Runtime.evaluate'(params: { expression: string; contextId: number }): void
  'Runtime.runIfWaitingForDebugger'(): void
  'Target.activateTarget'(params: { targetId: string }): void
  'Target.closeTarget'(params: { targetId: string }): void
  'Target.createTarget'(params: { url: string; newWindow?: boolean }): { targetId: string }
  'Target.setAutoAttach'(params: { autoAttach: true; waitForDebuggerOnStart: true; flatten: true }): void
}

export interface Events {
  'Fetch.requestPaused': [
    {
      requestId: string
      request: { url: string }
      frameId: string
      resourceType: string
    },
  ]
  'Page.frameNavigated': [{ frame: { id: string; parentId?: string; url: string } }]
  'Page.loadEventFired': []
  'Page.windowOpen': [{ url: string; windowName: string }]
  'Runtime.bindingCalled': [{ payload: string; executionContextId: number }]
  'Target.attachedToTarget': [
    { sessionId: string; targetInfo: { targetId: string; type: string; url: string; openerId?: string } },
  ]
  'Target.detachedFromTarget': [{ sessionId: string }]
  /** What this session spoke to is gone. */
  closed: []
}
