// The part of Chromium's debugging protocol that is used here: its commands as functions, its events as lists of arguments.

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

/**
 * Serves both ways: Browser.getWindowForTarget answers with it, and Browser.setWindowBounds takes
 * it. All fields are optional, so a caller may name just what it wants to change.
 */
export interface WindowBounds {
  left?: number
  top?: number
  width?: number
  height?: number
  windowState?: WindowState
}

interface HeaderEntry {
  name: string
  value: string
}

/**
 * readDisplays puts the primary screen first and turns each entry into a display: the plain
 * numbers become its bounds, the avail ones its work area. A screen at top 0, 1080 high, with a
 * bar of 40 at its upper edge has availTop 40 and availHeight 1040.
 */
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

interface Cookie {
  url: string
  name: string
  value: string
  path?: string
  secure?: boolean
  sameSite?: 'None'
}

/**
 * With requestStage 'Response' a request pauses once the answer's status and headers have come;
 * without it, before the request is sent.
 */
interface RequestPattern {
  urlPattern?: string
  resourceType?: 'Document'
  requestStage?: 'Response'
}

/** A part of a page, and how large its picture is to be. */
interface Clip {
  x: number
  y: number
  width: number
  height: number
  /**
   * Multiplies the size of the picture: a clip 200 wide at scale 0.5 gives 100 pixels where the
   * device scale factor is 1.
   */
  scale: number
}

/**
 * Session.send takes its argument and result types from here, and the key goes over the pipe as
 * the method's name. Only the first argument is sent, so a command takes one object or nothing.
 * The result types are asserted, not checked at run time.
 */
export interface Commands {
  'Browser.cancelDownload'(params: { guid: string }): void
  'Browser.close'(): void
  'Browser.getVersion'(): { product: string }
  'Browser.getWindowForTarget'(params: { targetId: string }): { windowId: number; bounds: WindowBounds }
  'Browser.setDownloadBehavior'(params: {
    /**
     * Chromium names each file by the download's guid, which is how watchDownloads finds it in the
     * folder.
     */
    behavior: 'allowAndName'
    downloadPath: string
    eventsEnabled: true
  }): void
  'Browser.setPermission'(params: { permission: { name: string }; setting: 'granted'; origin: string }): void
  'Browser.setWindowBounds'(params: { windowId: number; bounds: WindowBounds }): void
  'Emulation.getScreenInfos'(): { screenInfos: ScreenInfo[] }
  'Input.dispatchKeyEvent'(params: {
    type: 'rawKeyDown' | 'keyUp'
    key: string
    code: string
    windowsVirtualKeyCode: number
    /** The keys that are held, as a sum; 2 is Ctrl. */
    modifiers: number
  }): void
  'Emulation.setDeviceMetricsOverride'(params: {
    width: number
    height: number
    deviceScaleFactor: number
    mobile: boolean
  }): void
  'Fetch.continueRequest'(params: { requestId: string }): void
  'Fetch.continueResponse'(params: { requestId: string }): void
  'Fetch.enable'(params: { patterns: RequestPattern[] }): void
  'Fetch.failRequest'(params: { requestId: string; errorReason: 'Aborted' }): void
  'Fetch.fulfillRequest'(params: {
    requestId: string
    responseCode: number
    responseHeaders: HeaderEntry[]
  }): void
  'Inspector.enable'(): void
  'Network.clearBrowserCache'(): void
  'Page.addScriptToEvaluateOnNewDocument'(params: { source: string; worldName?: string }): void
  'Page.captureScreenshot'(params: { format: 'png'; clip: Clip }): { data: string }
  'Page.enable'(): void
  'Page.getLayoutMetrics'(): { cssVisualViewport: { clientWidth: number; clientHeight: number } }
  'Page.navigate'(params: { url: string }): { errorText?: string }
  'Page.reload'(): void
  'Page.resetNavigationHistory'(): void
  'Runtime.addBinding'(params: { name: string; executionContextName: string }): void
  'Runtime.enable'(): void
  'Runtime.evaluate'(params: { expression: string; contextId?: number; returnByValue?: boolean }): {
    /**
     * A script that throws doesn't reject the command: the answer arrives as usual, with
     * exceptionDetails set.
     */
    result: { value?: unknown }
    exceptionDetails?: { text: string }
  }
  'Runtime.runIfWaitingForDebugger'(): void
  'Storage.clearCookies'(): void
  'Storage.setCookies'(params: { browserContextId?: string; cookies: Cookie[] }): void
  'Target.activateTarget'(params: { targetId: string }): void
  'Target.closeTarget'(params: { targetId: string }): void
  'Target.createBrowserContext'(): { browserContextId: string }
  'Target.disposeBrowserContext'(params: { browserContextId: string }): void
  'Target.createTarget'(params: { url: string; newWindow?: boolean; browserContextId?: string }): {
    targetId: string
  }
  'Target.setAutoAttach'(params: { autoAttach: true; waitForDebuggerOnStart: true; flatten: true }): void
}

/**
 * Each entry is the argument list of a listener. Connection emits an event on the session that the
 * message's sessionId names, with params as the single argument; 'closed' is emitted by Connection
 * itself when a conversation ends.
 */
export interface Events {
  'Browser.downloadWillBegin': [{ guid: string; url: string; suggestedFilename: string }]
  'Browser.downloadProgress': [
    { guid: string; totalBytes: number; state: 'inProgress' | 'completed' | 'canceled' },
  ]
  'Fetch.requestPaused': [
    {
      /**
       * The request stands still until one of the Fetch commands above names this id.
       */
      requestId: string
      request: { url: string }
      frameId: string
      resourceType: string
      /** Present where a server sent the page here. */
      redirectedRequestId?: string
      /** Both are there once the answer has come. */
      responseStatusCode?: number
      responseHeaders?: HeaderEntry[]
    },
  ]
  'Inspector.targetCrashed': []
  'Page.frameAttached': [{ frameId: string; parentFrameId: string }]
  'Page.frameDetached': [{ frameId: string }]
  'Page.frameNavigated': [{ frame: { id: string; parentId?: string; url: string; securityOrigin: string } }]
  'Page.frameRequestedNavigation': [{ frameId: string; url: string }]
  'Page.loadEventFired': []
  'Page.windowOpen': [{ url: string; windowName: string }]
  'Runtime.bindingCalled': [{ payload: string; executionContextId: number }]
  'Target.attachedToTarget': [
    {
      /**
       * Messages for an id without a session are dropped, so a listener has to call
       * Connection.session with it while it handles this event.
       */
      sessionId: string
      targetInfo: { targetId: string; type: string; url: string; browserContextId?: string }
    },
  ]
  'Target.detachedFromTarget': [{ sessionId: string }]
  /** What this session spoke to is gone. */
  closed: []
}
