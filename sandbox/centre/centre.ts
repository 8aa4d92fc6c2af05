// The company's contact centre: its agents, queues and conversations, and who hears of what happens to them.
import { isDeepStrictEqual } from 'node:util'
import type { OmniEvent, OmniEvents, OmniReply } from '#ui/contactCentre/omni.wire.ts'
import type { CallMetadataReply } from '#ui/session/calls.wire.ts'
import type { Person } from '#sandbox/company/company.ts'
import { centreQueues, type CentreQueue } from '#sandbox/company/contactCentre.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import type { Line } from '#sandbox/server/line.ts'
import { Links } from '#sandbox/server/links.ts'
import { Hint } from '#sandbox/telephony/exchange.ts'
import { Agents, type Agent } from './agents.ts'
import { Archive } from './archive.ts'
import { CentreCalls, tellOfCalls } from './calls.ts'
import type { Conversation } from './conversation.ts'
import { demoConversations } from './demo/conversations.ts'
import { morningCalls } from './demo/morning.ts'
import { CentreFiles } from './files.ts'
import { capacityOf, countAgents, countConversations, workloadOf } from './overview.ts'
import { Templates } from './templates.ts'

/** An agent who is logged in to the contact-centre service. */
export interface OmniLink {
  readonly person: Person
  readonly agent: Agent
  /** Whether the agent is signed in to the Supervisor edition, which sees all conversations. */
  readonly isSupervisor: boolean
  readonly line: Line
  send(frame: OmniEvent | OmniReply): void
}

type CallNotes = CallMetadataReply['metadata']
type Meant = (link: OmniLink) => boolean

/** What tests can change. */
export interface CentreSettings {
  /** Whether the queues are in their working hours. */
  isOpen: boolean
  /** Whether answers take `SLOWNESS_MS`. */
  isSlow: boolean
  /** Whether messages fail to reach their customers. */
  failsDelivery: boolean
  /** The code with which requests are refused, all but logins; 0 for none. */
  refuses: number
  /** What becomes of uploads, by their files' names. */
  uploads: Map<string, 'held' | 'failing'>
}

/** How long a slow service takes to answer. */
export const SLOWNESS_MS = 3000
/** The least difference in nanoseconds that numbers of this size can tell apart. */
const MICROSECOND = 1000

export class Centre {
  readonly agents: Agents
  readonly queues = centreQueues
  readonly links = new Links<OmniLink>()
  readonly settings: CentreSettings = {
    isOpen: true,
    isSlow: false,
    failsDelivery: false,
    refuses: 0,
    uploads: new Map(),
  }
  /** The open conversations, by id. */
  readonly conversations: Map<string, Conversation>
  readonly calls: CentreCalls
  /** The notes that agents write to calls, by the calls' ids in the call history. */
  readonly callNotes: Map<string, CallNotes>
  readonly archive = new Archive(this)
  readonly files: CentreFiles
  readonly templates: Templates
  readonly #pbx: Pbx
  /** The counters that were told last, by queue or agent and channel. */
  readonly #told = new Map<string, unknown>()
  #isToldSoon = false
  #lastTime = 0

  constructor(pbx: Pbx) {
    this.#pbx = pbx
    this.agents = new Agents(pbx)
    this.files = new CentreFiles(pbx)
    this.templates = new Templates(pbx)
    this.conversations = pbx.keep('conversations', demoConversations)
    this.callNotes = pbx.keep('call notes', () => new Map<string, CallNotes>())
    this.calls = new CentreCalls(pbx.exchange, morningCalls(pbx.company.people))
    tellOfCalls(this)
    this.agents.on('changed', (agent) => {
      this.#tellStatus(agent)
      pbx.exchange.serveWaiting()
    })
    pbx.exchange.on('phone', (person) => {
      const agent = this.agents.of(person)
      if (agent) this.#tellAnew(`busy ${agent.id}`, 'agent_busy', { id: agent.id, busy: this.isBusy(agent) })
    })
  }

  get open(): Conversation[] {
    return [...this.conversations.values()]
  }

  findQueue(id: string): CentreQueue | undefined {
    return this.queues.find((queue) => queue.id === id)
  }

  /** The time in nanoseconds since the epoch, later than any that was given before. */
  now(): number {
    this.#lastTime = Math.max(Date.now() * 1e6, this.#lastTime + MICROSECOND)
    return this.#lastTime
  }

  /** Whether the agent is on the phone. */
  isBusy({ person }: Agent): boolean {
    return (this.#pbx.exchange.hintOf(person) & (Hint.IN_USE | Hint.ON_HOLD)) > 0
  }

  isMember(agentId: string, queueId: string): boolean {
    return this.findQueue(queueId)?.members.includes(agentId) ?? false
  }

  /** Whether the conversation is in an agent's lists. */
  sees({ agent, isSupervisor }: OmniLink, conversation: Conversation): boolean {
    const isMember = this.isMember(agent.id, conversation.queueId)
    return isSupervisor || isMember || this.takesPart(agent.id, conversation)
  }

  /** Whether an agent gets the conversation's messages, and may write. */
  takesPart(agentId: string, { assignee, supervisors, queueId }: Conversation): boolean {
    return assignee === agentId || supervisors.has(agentId) || (!assignee && this.isMember(agentId, queueId))
  }

  /** Sends an event to every link that is meant. A function makes the payload for each, where it differs. */
  tell<Name extends keyof OmniEvents>(
    event: Name,
    payload: OmniEvents[Name] | ((link: OmniLink) => OmniEvents[Name]),
    isMeant: Meant = () => true,
  ): void {
    for (const link of this.links)
      if (isMeant(link))
        link.send({ event, payload: typeof payload === 'function' ? payload(link) : payload } as OmniEvent)
  }

  /**
   * Called after any change of a conversation. When all changes of the moment are done, everybody hears of the counters
   * that differ.
   */
  changed(): void {
    if (this.#isToldSoon) return
    this.#isToldSoon = true
    queueMicrotask(() => {
      this.#isToldSoon = false
      this.#tellCounters()
    })
  }

  #tellCounters(): void {
    for (const queue of this.queues)
      this.#tellAnew(`queue ${queue.id}`, 'queue_conversations', {
        queue_id: queue.id,
        ...countConversations(this, queue),
      })
    for (const agent of this.agents.all) {
      const counters = workloadOf(this, agent)
      for (const active_conversation of counters)
        this.#tellAnew(`${active_conversation.channel} ${agent.id}`, 'agent_conversations', {
          agent_id: agent.id,
          capacity: capacityOf(counters),
          active_conversation,
        })
    }
  }

  #tellStatus(agent: Agent): void {
    this.tell('agent_status', {
      id: agent.id,
      status: this.agents.statusOf(agent, this.isBusy(agent)),
    })
    for (const queue of this.queues)
      if (queue.members.includes(agent.id))
        this.tell('queue_agent_counters', { queue_id: queue.id, ...countAgents(this, queue) })
  }

  #tellAnew<Name extends keyof OmniEvents>(key: string, event: Name, payload: OmniEvents[Name]): void {
    if (isDeepStrictEqual(this.#told.get(key), payload)) return
    this.#told.set(key, payload)
    this.tell(event, payload)
  }
}
