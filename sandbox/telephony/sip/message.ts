// SIP messages (RFC 3261), one to a WebSocket frame (RFC 7118).

export type Headers = [name: string, value: string][]

export class SipMessage {
  /** The method of a request. A response has that of the request which it answers. */
  readonly method: string
  /** The address to which a request goes. */
  readonly uri: string = ''
  /** The status of a response; 0 for a request. */
  readonly status: number = 0
  readonly body: string
  readonly #headers: Headers

  constructor(text: string) {
    const [head = '', ...body] = text.split('\r\n\r\n')
    const [start = '', ...lines] = head.split('\r\n')
    this.body = body.join('\r\n\r\n')
    this.#headers = lines.map((line) => {
      const [name = '', ...value] = line.split(':')
      return [name.trim().toLowerCase(), value.join(':').trim()]
    })
    this.method = this.header('CSeq').split(' ')[1] ?? ''
    const [first, second = ''] = start.split(' ')
    if (first === 'SIP/2.0') this.status = Number(second)
    else this.uri = second
  }

  /** Whether it has what is needed to answer it, or to find what it answers. */
  get isComplete(): boolean {
    return this.method !== '' && ['Via', 'From', 'To', 'Call-ID'].every((name) => this.header(name))
  }

  get callId(): string {
    return this.header('Call-ID')
  }

  /** The value of a header; empty where there is none. */
  header(name: string): string {
    return this.headers(name)[0] ?? ''
  }

  headers(name: string): string[] {
    return this.#headers.filter(([found]) => found === name.toLowerCase()).map(([, value]) => value)
  }
}

const REASONS = {
  100: 'Trying',
  180: 'Ringing',
  183: 'Session Progress',
  200: 'OK',
  401: 'Unauthorized',
  403: 'Forbidden',
  404: 'Not Found',
  405: 'Method Not Allowed',
  407: 'Proxy Authentication Required',
  408: 'Request Timeout',
  480: 'Temporarily Unavailable',
  481: 'Call/Transaction Does Not Exist',
  486: 'Busy Here',
  487: 'Request Terminated',
  488: 'Not Acceptable Here',
  491: 'Request Pending',
  503: 'Service Unavailable',
  504: 'Server Time-out',
  600: 'Busy Everywhere',
  603: 'Decline',
}
export type Status = keyof typeof REASONS

export interface Content {
  headers?: Headers
  sdp?: string
}

/** The name under which the PBX speaks SIP. */
export const HOST = 'pbx.invalid'
export const CONTACT: Headers[number] = ['Contact', `<sip:pbx@${HOST};transport=ws>`]

export interface Dialog {
  callId: string
  /** The values of "From" and "To" in the PBX's requests. */
  local: string
  remote: string
}

/** What each of the PBX's requests begins with. */
export const headOf = ({ callId, local, remote }: Dialog, branch: string, sequence: string): Headers => [
  ['Via', `SIP/2.0/WSS ${HOST};branch=z9hG4bK${branch}`],
  ['Max-Forwards', '70'],
  ['From', local],
  ['To', remote],
  ['Call-ID', callId],
  ['CSeq', sequence],
]

export function formatRequest(method: string, uri: string, content: Content): string {
  return format(`${method} ${uri} SIP/2.0`, content)
}

/** @param tag names the answering side, if the request doesn't name it yet */
export function formatResponse(
  request: SipMessage,
  status: Status,
  tag: string,
  content: Content = {},
): string {
  const to = request.header('To')
  const headers: Headers = [
    ...request.headers('Via').map((via): Headers[number] => ['Via', via]),
    ['From', request.header('From')],
    ['To', to.includes(';tag=') ? to : `${to};tag=${tag}`],
    ['Call-ID', request.callId],
    ['CSeq', request.header('CSeq')],
    ...(content.headers ?? []),
  ]
  return format(`SIP/2.0 ${status} ${REASONS[status]}`, { ...content, headers })
}

function format(start: string, { headers = [], sdp = '' }: Content): string {
  return [
    start,
    // Names and numbers come from outside, and a line break in one would begin a header.
    ...headers.map(([name, value]) => `${name}: ${value.replace(/[\r\n]/g, ' ')}`),
    ...(sdp ? ['Content-Type: application/sdp'] : []),
    `Content-Length: ${Buffer.byteLength(sdp)}`,
    '',
    sdp,
  ].join('\r\n')
}

/** The address in a value such as `"Nora" <sip:101@host>;tag=1`. */
export function uriIn(value: string): string {
  return /<(sip:[^>]*)>/.exec(value)?.[1] ?? value
}

/** The number in an address. */
export function userIn(value: string): string {
  const user = /^sip:([^@]*)@/.exec(uriIn(value))?.[1] ?? ''
  return user.replace(/%([\da-f]{2})/gi, (_, code: string) => String.fromCharCode(parseInt(code, 16)))
}

/** The host in a phone's address. Each phone has made up one of its own, by which it is known again. */
export const hostIn = (uri: string): string | undefined => /@([^;>]*)/.exec(uri)?.[1]

export function parameterIn(value: string, name: string): string | undefined {
  return new RegExp(`;${name}="?([^;>"]*)`, 'i').exec(value)?.[1]
}
