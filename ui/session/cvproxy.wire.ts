// The frames of the client proxy: one JSON object per text frame, those of the client ended by a line feed.

/** The path on the PBX's host at which the client proxy listens. */
export const CVPROXY_PATH = '/cvproxy'

export interface ProxyRequest {
  action: string
  /** Comes back with every reply to the request. */
  actionid?: string
}

export interface ProxyReply {
  action: string
  actionid?: string
}

export interface ProxyFailure extends ProxyReply {
  error_code: number
  error_message?: string
}

/** Failures that any request can meet; the codes from 100 up belong to single actions. */
export const ProxyErrorType = {
  UNKNOWN_ACTION: 1,
  MALFORMED_REQUEST: 2,
  NOT_SIGNED_IN: 3,
  INTERNAL_ERROR: 4,
} as const

export interface ProxyEvent {
  type: 'event'
  event: string
}

/** An administrator has changed something. */
export const RELOAD_EVENT = 'event_reload'

/**
 * Several requests in one. Each is answered by a frame of its own, which carries its own `action` and the
 * combined request's `actionid`. Some proxies send a last frame with the combined request's `action`.
 */
export interface CombinedRequest extends ProxyRequest {
  action: 'init' | 'multiple_requests'
  actionid: string
  actions: { action: string }[]
}
