// A user for tests: a client of the proxy, and a softphone of the same SIP library as the program's, which hums one
// note and can tell whose notes it hears.
import { Inviter, Registerer, UserAgent, type Invitation, type Session } from 'sip.js'
import type { SessionDescriptionHandler } from 'sip.js'
import { expect, onTestFinished, vi } from 'vitest'
import { WebSocket } from 'ws'
import { SIP_PATH } from '#ui/session/calls.wire.ts'
import { demoPassword } from '#sandbox/company/company.ts'
import { TestClient } from '#sandbox/testClient.ts'
import type { Sandbox } from '#sandbox/types.ts'
import { AudioLink } from './media/audioLink.ts'
import { Clock } from './media/clock.ts'
import { FRAME_SAMPLES, SAMPLE_RATE } from './media/sound.ts'

/** The note that each person hums, in hertz. A whole number of its periods fills a frame. */
const NOTES = { nora: 400, tomasz: 650, amara: 900 }
export type Name = keyof typeof NOTES

const AMPLITUDE = 6000
const angle = (hertz: number, index: number) => (2 * Math.PI * hertz * index) / SAMPLE_RATE

function holds(frame: Int16Array, hertz: number): boolean {
  const along = (wave: (x: number) => number) =>
    frame.reduce((sum, sample, index) => sum + sample * wave(angle(hertz, index)), 0)
  return (2 * Math.hypot(along(Math.sin), along(Math.cos))) / frame.length > AMPLITUDE / 2
}

export class TestPhone {
  readonly client: TestClient
  readonly email: string
  /** All statuses with which the phone's own calls were answered, also the provisional ones. */
  readonly statuses: number[] = []
  readonly #agent: UserAgent
  readonly #invitations: Invitation[] = []
  readonly #links = new Set<AudioLink>()
  #heard: Int16Array[] = []
  #direction = 'sendrecv'

  static async signIn(sandbox: Sandbox, name: Name, wrongSecret?: string): Promise<TestPhone> {
    const email = `${name}@${sandbox.domain}`
    const client = await TestClient.connect(sandbox)
    const { reply } = await client.login({ email }, { email, password: demoPassword })
    const phone = new TestPhone(
      sandbox,
      client,
      name,
      reply?.extension ?? '',
      wrongSecret ?? reply?.secret ?? '',
    )
    await phone.#agent.start()
    const registerer = new Registerer(phone.#agent)
    await new Promise((onAccept, reject) => {
      const onReject = ({ message }: { message: { statusCode?: number } }) =>
        reject(new Error(`Refused with ${message.statusCode}`))
      registerer.register({ requestDelegate: { onAccept, onReject } }).catch(reject)
    })
    return phone
  }

  private constructor(sandbox: Sandbox, client: TestClient, name: Name, extension: string, secret: string) {
    this.client = client
    this.email = `${name}@${sandbox.domain}`
    vi.stubGlobal(
      'WebSocket',
      class extends WebSocket {
        constructor(address: string, protocol: string) {
          super(address, protocol, { ca: sandbox.certificate })
        }
      },
    )
    this.#agent = new UserAgent({
      uri: UserAgent.makeURI(`sip:${extension}@pbx`),
      authorizationPassword: secret,
      contactParams: { transport: 'ws', varnokId: `device-of-${name}` },
      transportOptions: { server: `wss://127.0.0.1:${sandbox.port}${SIP_PATH}` },
      logBuiltinEnabled: false,
      sessionDescriptionHandlerFactory: () => this.#makeAudio(),
      delegate: { onInvite: (invitation) => this.#invitations.push(invitation) },
    })

    const note = new Int16Array(FRAME_SAMPLES).map((_, at) => AMPLITUDE * Math.sin(angle(NOTES[name], at)))
    const clock = new Clock(() => {
      for (const link of this.#links) {
        link.send(note)
        const frame = link.receive()
        if (frame) this.#heard = [...this.#heard.slice(-9), frame]
      }
    })
    clock.start()
    onTestFinished(() => {
      clock.stop()
      for (const link of this.#links) link.close()
    })
  }

  async call(number: string, extraHeaders: string[] = []): Promise<Inviter> {
    const target = UserAgent.makeURI(`sip:${number}@pbx`)
    if (!target) throw new Error(`${number} is no number`)
    const inviter = new Inviter(this.#agent, target, { extraHeaders })
    const note = ({ message }: { message: { statusCode?: number } }) =>
      this.statuses.push(message.statusCode ?? 0)
    await inviter.invite({ requestDelegate: { onProgress: note, onAccept: note, onReject: note } })
    return inviter
  }

  /** Waits for the next call that rings. */
  rings(): Promise<Invitation> {
    return vi.waitUntil(() => this.#invitations.shift(), { interval: 5 })
  }

  async answer(): Promise<Invitation> {
    const invitation = await this.rings()
    await invitation.accept()
    return invitation
  }

  /** Holds or resumes the call, and gives the description with which the PBX answers. */
  hold(session: Session, isHeld: boolean): Promise<string> {
    this.#direction = isHeld ? 'sendonly' : 'sendrecv'
    return new Promise((resolve, reject) => {
      session.invite({ requestDelegate: { onAccept: ({ message }) => resolve(message.body) } }).catch(reject)
    })
  }

  /** Waits until ten frames in a row hold the notes of exactly these people. */
  async hears(...names: Name[]): Promise<void> {
    this.#heard = []
    const notesIn = (frame: Int16Array) =>
      Object.entries(NOTES).flatMap(([name, hertz]) => (holds(frame, hertz) ? [name] : []))
    await vi.waitFor(() => expect(this.#heard.map(notesIn)).toEqual(Array(10).fill(names)))
  }

  #makeAudio(): SessionDescriptionHandler {
    const opening = AudioLink.open(false)
    let own: string | undefined
    let isSettled = false
    return {
      getDescription: async () => {
        const link = await opening
        this.#links.add(link)
        own ??= await link.offer()
        // Like Firefox, it says "sendrecv" of the whole session, whatever it says of the audio.
        const body = own.replace('a=sendrecv', `a=${this.#direction}`).replace('m=audio', 'a=sendrecv\r\n$&')
        return { body, contentType: 'application/sdp' }
      },
      setDescription: async (sdp) => {
        if (own === undefined) own = await (await opening).answer(sdp)
        else if (!isSettled) await (await opening).takeAnswer(sdp)
        isSettled = true
      },
      hasDescription: () => true,
      sendDtmf: () => false,
      close: () => void opening.then((link) => this.#links.delete(link) && link.close()),
    }
  }
}
