// One user's desk: the page with its voice screen, and the exchange that serves the user's phones. Time passes only as the test
// wants it. The test's file begins with `// @vitest-environment happy-dom`.
import '#ui/testing/store.ts'
import '#ui/calls/engine/register.ts'
import { defineComponent, h, nextTick } from 'vue'
import { vi } from 'vitest'
import { demoPassword, domain, type Person } from '#sandbox/company/company.ts'
import { queues } from '#sandbox/company/numberPlan.ts'
import type { Control } from '#sandbox/control.ts'
import { startSandbox } from '#sandbox/index.ts'
import type { Sandbox } from '#sandbox/types.ts'
import { makeCertificate } from '#sandbox/server/certificate.ts'
import type { Exchange } from '#sandbox/telephony/exchange.ts'
import type { Consultation, Leg } from '#sandbox/telephony/legs/leg.ts'
import { endCalls } from '#ui/app/pageEnd.ts'
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { browser, giveBrowserParts } from '#ui/calls/testing/browserParts.ts'
import ActiveCalls from '#ui/calls/voice/activeCalls/ActiveCalls.vue'
import { selectCall, selectedCall, shownParty, useCallView } from '#ui/calls/voice/callView.ts'
import { chat } from '#ui/chat/engine/store/chat.store.ts'
import ContactTab from '#ui/contacts/colleague/ContactTab.vue'
import { watchUser } from '#ui/kit/keys/user.ts'
import { ConfigurationSwitch } from '#ui/session/configuration.wire.ts'
import { CvproxyManager } from '#ui/session/cvproxyManager.ts'
import { endSession } from '#ui/session/end/sessionEnd.ts'
import { setDontReconnect } from '#ui/session/identity/reconnect.ts'
import { Edition } from '#ui/session/records/edition.ts'
import { hashAgentPIN } from '#ui/session/identity/deviceIdentity.ts'
import { agentLogin } from '#ui/session/requests/agentRequests.ts'
import { useCurrentAgentStore } from '#ui/state/currentAgent.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import { getEmergencyNumbers } from '#ui/state/emergencyNumbers.ts'
import { bindRouter } from '#ui/state/routes/navigation.ts'
import { addModule, dispatch, store } from '#ui/state/store.ts'
import { NavigationTab } from '#ui/state/values.ts'
import { reach } from '#ui/testing/endings.ts'
import { mount } from '#ui/testing/mount.ts'

const certificate = makeCertificate(domain)
addModule('chat', chat)
watchUser()
bindRouter({ hasRoute: () => true, push: () => Promise.resolve(), currentRoute: {} } as never)

/** Who sits at the desk: somebody of Sales, or an agent of the contact centre. */
const users = {
  nora: { extension: '101', account: { edition: Edition.BUSINESS } },
  agnieszka: {
    extension: '305',
    account: { edition: Edition.AGENT, agent: { number: '2001', pin: await hashAgentPIN('4711') } },
  },
}

/** The list of live calls, and the screen of the one that is shown. */
const VoiceScreen = defineComponent(() => {
  useCallView({ onNewCall: () => undefined })
  return () => [
    h(ActiveCalls),
    shownParty.value?.extension !== undefined && h(ContactTab, { extension: shownParty.value.extension }),
  ]
})

/** What an agent hands in about a queue's call. */
export interface HandedIn {
  callId: string
  queueCaller: string
  talk_time: string
}

/** What the exchange knows of a queue's call that has ended. */
interface Talk {
  customer: string
  seconds: number
}

export class Desk {
  readonly control: Control
  readonly exchange: Exchange
  readonly person: Person
  readonly email: string
  readonly handedIn: HandedIn[] = []
  /** By the caller's id in the queue. A page that was loaded anew meanwhile can't know when a call began, nor with whom. */
  readonly talks = new Map<string, Talk>()
  /** The subjects that the user has saved, by the ids of the calls' records. */
  readonly subjects = new Map<string, string>()
  readonly #sandbox: Sandbox
  /** The attended transfers that the page has forgotten, since it was loaded anew. The PBX tells nothing of them. */
  readonly forgotten = new Set<Consultation | undefined>()
  /** Those from before a lost link. Nobody tells the page when the one who waits hangs up: the PBX tells who asked for it. */
  readonly unheard = new Set<Consultation | undefined>()
  /** The calls that the page didn't know as answered when its link was lost. It can't tell how long the user talked in them. */
  readonly #untimed = new Set<string>()
  #screen: ReturnType<typeof mount> | undefined
  #loadedAt = 0

  static async open(name: keyof typeof users = 'nora'): Promise<Desk> {
    vi.useFakeTimers({
      toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date', 'performance'],
    })
    // No page loads in a frame here.
    for (const queue of queues) queue.feedback_form_enabled = false
    let exchange: Exchange | undefined
    const sandbox = await startSandbox({
      certificate: await certificate,
      services: [(pbx) => ((exchange = pbx.exchange), {})],
    })
    sandbox.control.configure({ fields: { [ConfigurationSwitch.CHAT]: '0' } })
    const { extension, account } = users[name]
    const context = { userAccount: { ...account, authType: {} }, savedAccounts: [] }
    registerEngine('login', {
      getSnapshot: () => ({ value: 'idle', context }),
      send: () => undefined,
    } as never)
    const desk = new Desk(sandbox, exchange as Exchange, `${name}@${domain}`, extension)
    giveBrowserParts(sandbox, (text) => {
      if (text.includes('cmd_send_queue_disposition')) desk.handedIn.push(JSON.parse(text) as HandedIn)
    })
    await desk.signIn()
    return desk
  }

  private constructor(sandbox: Sandbox, exchange: Exchange, email: string, extension: string) {
    this.#sandbox = sandbox
    this.email = email
    this.control = sandbox.control
    this.exchange = exchange
    this.person = exchange.findPerson(extension) as Person
    exchange.on('ended', ({ uid, record: { agent }, firstParty, connectedAt = 0 }) => {
      if (!agent || !firstParty || connectedAt < this.#loadedAt || this.#untimed.has(uid)) return
      const seconds = (Date.now() - connectedAt) / 1000
      this.talks.set(agent.q_caller_uid, { customer: firstParty.number, seconds })
    })
  }

  async close(): Promise<void> {
    this.leave()
    await this.#sandbox.close()
    vi.useRealTimers()
  }

  /** The user's calls as the exchange has them. */
  get legs(): Leg[] {
    return this.exchange.legsOf(this.person)
  }

  /** The calls for help in which the user is heard. */
  get heardForHelp(): Leg[] {
    const isForHelp = ({ firstParty }: Leg) => getEmergencyNumbers().includes(firstParty?.number ?? '')
    return this.legs.filter((leg) => isForHelp(leg) && leg.isConnected && leg.phone && !leg.phone.isHolding)
  }

  /** The user's calls as the page has them. */
  get calls(): readonly CallSession[] {
    return store.state.callmanager.callSessions
  }

  /** Lets the time pass, for the page and the exchange alike. */
  async pass(ms: number): Promise<void> {
    for (let left = ms; left > 0; left -= 100) {
      vi.advanceTimersByTime(Math.min(left, 100))
      await browser.quiet()
    }
    await nextTick()
  }

  async signIn(): Promise<void> {
    await dispatch('socket/setServerIp', `pbx.${domain}`)
    await dispatch('socket/storeUserEmail', this.email)
    await dispatch('socket/storeUserPassword', demoPassword)
    await CvproxyManager.connect()
    let hasNonce = false
    const stopListening = CvproxyManager.emitter.on('LOGIN_STATE.NONCE_FETCHED', () => (hasNonce = true))
    CvproxyManager.getNonceFromCvp()
    await this.until(() => hasNonce)
    stopListening()
    await CvproxyManager.sendAuthRequest()
    await this.until(() => store.getters.isUserAuthenticated)
    await dispatch('setActiveNavigationTab', NavigationTab.VOICE)
    this.#screen = mount(VoiceScreen)
    await this.until(() => store.state.isSipRegistered && store.state.callmanager.callSessionsLoaded)
    const { agentNumber, agentPin } = useCurrentAgentStore()
    if (agentNumber) agentLogin(agentNumber, agentPin, 'softphone')
  }

  /** The network cuts the link to the PBX. The page signs in again by itself. */
  async loseLink(): Promise<void> {
    this.control.disconnect(this.email)
    const answered = this.calls.filter(({ incall }) => incall).map(({ call }) => call.uid)
    for (const { uid, consultation } of this.legs) {
      this.unheard.add(consultation)
      if (!answered.includes(uid)) this.#untimed.add(uid)
    }
    await this.until(() => !store.getters.isUserAuthenticated)
    this.#screen?.unmount()
    await this.signIn()
  }

  /** The page is loaded anew. */
  async reload(): Promise<void> {
    endCalls()
    this.leave()
    this.#loadedAt = Date.now()
    this.talks.clear()
    await this.signIn()
    for (const { consultation } of this.legs) this.forgotten.add(consultation)
  }

  /** The page goes, and all that it has held. */
  leave(): void {
    setDontReconnect()
    this.#screen?.unmount()
    endSession()
    reach('user')
  }

  /** Turns to a call, as a click on its row does. */
  async look({ call }: CallSession): Promise<void> {
    selectCall(call, call.connectedNum)
    await nextTick()
  }

  /** Whether the call is the one on the screen. Another may have taken its place. */
  shows = ({ call }: CallSession): boolean => selectedCall.value.callId === call.uid

  /** The labels of the buttons on the screen that can be pressed. */
  get buttons(): string[] {
    return this.#buttons.map(labelOf)
  }

  /** Presses the first of the buttons that is there, and tells which it was. */
  async press(...labels: string[]): Promise<string | undefined> {
    const button = labels
      .map((label) => this.#buttons.find((one) => labelOf(one) === label))
      .find((found) => found !== undefined)
    const pressed = button && labelOf(button)
    button?.click()
    await nextTick()
    return pressed
  }

  /** Types into the field that is open on the screen. */
  async write(text: string): Promise<void> {
    const field = this.#screen?.root.querySelector<HTMLInputElement>('.call-header input')
    if (!field) return
    field.value = text
    field.dispatchEvent(new Event('input', { bubbles: true }))
    await nextTick()
  }

  async until(isSo: () => boolean): Promise<void> {
    for (let tries = 0; !isSo(); tries++) {
      if (tries > 2000) throw new Error(`It never came to ${isSo.toString()}`)
      await this.pass(50)
    }
  }

  get #buttons(): HTMLButtonElement[] {
    const buttons = this.#screen?.root.querySelectorAll<HTMLButtonElement>(
      ':is(.contact-in-call, .conference-call) button',
    )
    return [...(buttons ?? [])].filter((button) => !button.disabled && button.ariaDisabled !== 'true')
  }
}

const labelOf = (button: HTMLButtonElement): string =>
  button.getAttribute('aria-label') ?? button.textContent.trim()
