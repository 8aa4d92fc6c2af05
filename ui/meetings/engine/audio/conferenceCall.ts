// One call to a meeting's conference. Mute, microphone and filter stay as they were set, even when the link is lost.
import type { Microphone } from '#ui/calls/engine/softphone/microphone.ts'
import type { SipAgent } from '#ui/calls/engine/softphone/sipAgent.ts'
import type { SipSession } from '#ui/calls/engine/softphone/sipSession.ts'
import { logger } from '#ui/foundation/logger.ts'
import type { JoinedMeeting } from '#ui/meetings/engine/session/joinedMeeting.ts'
import { MEETING_SIP_PREFIX } from '#ui/meetings/media.wire.ts'

interface ConferenceCallOptions {
  microphoneId: () => string
  filter: Microphone['filter']
  /** Called with the track that carries the user's voice, whenever there is another one. */
  onOwnTrack: (track: MediaStreamTrack) => void
  /** The server has hung up. */
  onEnded: () => void
  /** Called with whether sound goes both ways, whenever that changes. */
  onReach: (isReached: boolean) => unknown
  /** The server can't be reached any more. The others may still be heard, and hear the user. */
  onLost: () => void
}

/** The server refuses calls to this conference, so there is no use in trying again. */
export class ConferenceRefusal extends Error {}

const FORBIDDEN = 403
const NOT_FOUND = 404
/** How long to wait for the server's answer when a call is ended. */
const FAREWELL_MS = 2000

export class ConferenceCall {
  readonly #meeting: JoinedMeeting
  readonly #options: ConferenceCallOptions
  #agent: SipAgent | undefined
  #session: SipSession | undefined
  #isMuted = true
  #isLost = false
  #isOver = false

  constructor(meeting: JoinedMeeting, options: ConferenceCallOptions) {
    this.#meeting = meeting
    this.#options = options
  }

  get othersTrack(): MediaStreamTrack | undefined {
    return this.#session?.remoteTrack
  }

  async getStatistics(): Promise<RTCStatsReport | undefined> {
    return this.#session?.connection?.getStats()
  }

  /** Resolves when the conference has answered. The call may have been ended by then. */
  async start(): Promise<void> {
    const { data, isExternal, iceServers } = this.#meeting
    const isOver = () => this.#isOver
    const { SipAgent } = await import('#ui/calls/engine/softphone/sipAgent.ts')
    if (isOver()) return
    const agent = new SipAgent({
      server: data.ws_sip_url,
      host: new URL(data.ws_sip_url).hostname,
      user: MEETING_SIP_PREFIX + data.uuid,
      displayName: '',
      password: data.xmpp_password,
      iceServers,
      // Colleagues mostly reach the server without ICE servers.
      waitsForIceServers: isExternal,
      microphoneId: this.#options.microphoneId,
      onInvite: (session) => this.#answer(session),
      onConnectionLost: () => this.#lose(),
    })
    this.#agent = agent
    await agent.connect()
    if (isOver()) return
    const session = agent.createCall(MEETING_SIP_PREFIX + data.number)
    this.#session = session
    session.microphone.onTrack = this.#options.onOwnTrack
    this.#prepare(session)
    await this.#place(session)
    const end = new AbortController()
    const noteState = () => {
      const { connectionState } = session.connection ?? {}
      this.#options.onReach(connectionState === 'connected')
      if (connectionState === 'failed') this.#lose()
    }
    session.connection?.addEventListener('connectionstatechange', noteState, { signal: end.signal })
    session.emitter.on('terminated', () => {
      // A browser can keep the connection after the call, and with it all that listens there.
      end.abort()
      // The server also ends a lost call as soon as another takes its place, which isn't the end of the sound.
      if (!this.#isOver && !this.#isLost) this.#options.onEnded()
    })
  }

  setMuted(isMuted: boolean): void {
    this.#isMuted = isMuted
    for (const session of this.#sessions) session.setMuted(isMuted)
  }

  switchMicrophone(): void {
    for (const { microphone } of this.#sessions) microphone.switchTo(this.#options.microphoneId())
  }

  /** To be called when the filter would decide otherwise than before. */
  filterAnew(): void {
    for (const { microphone } of this.#sessions) microphone.filterAnew()
  }

  /** Ends the call. The microphone is closed as soon as this returns its promise. */
  async end(): Promise<void> {
    if (this.#isOver) return
    this.#isOver = true
    const ended = this.#sessions.map(async (session) => {
      const { promise, resolve } = Promise.withResolvers<undefined>()
      session.emitter.on('terminated', () => resolve(undefined))
      session.terminate()
      await promise
    })
    // A call that was ended before it was answered is over only when the server has confirmed that.
    const patience = new Promise((resolve) => setTimeout(resolve, FAREWELL_MS))
    await Promise.race([Promise.all(ended), patience])
    await this.#agent?.stop()
  }

  get #sessions(): readonly SipSession[] {
    return this.#agent?.sessions ?? []
  }

  /** Called when the link to the server or the sound itself is lost. Both may go, one after the other, but count once. */
  #lose(): void {
    if (this.#isOver || this.#isLost) return
    this.#isLost = true
    if (this.#session?.startTime) this.#options.onLost()
    // A call that was never answered won't be answered without its server.
    else this.#session?.dispose()
  }

  #place(session: SipSession): Promise<unknown> {
    return new Promise((resolve, reject) => {
      session.emitter.on('refused', ({ statusCode }) => {
        if (statusCode === FORBIDDEN || statusCode === NOT_FOUND)
          reject(new ConferenceRefusal(`Refused with ${statusCode}`))
      })
      session.emitter.on('established', () => resolve(undefined))
      session.emitter.on('terminated', () => reject(new Error('The conference has not answered')))
      session.invite().catch(reject)
    })
  }

  /** Accepts a call by which the server calls the user. */
  #answer(session: SipSession): void {
    this.#prepare(session)
    session.accept().catch((error: unknown) => logger.media.warn('Failed to answer the meeting', { error }))
  }

  #prepare(session: SipSession): void {
    session.microphone.filter = this.#options.filter
    session.setMuted(this.#isMuted)
  }
}
