// The agents of the contact centre: who is at work, on which phone, and who makes a pause.
import { EventEmitter } from 'node:events'
import type { Device } from '#ui/session/calls.wire.ts'
import { AgentState, type OmniAgentStatus } from '#ui/contactCentre/omni.wire.ts'
import type { Company, Person } from '#sandbox/company/company.ts'
import type { Records } from '#sandbox/records.ts'

export interface Agent {
  /** "Agent/" and the number. */
  readonly id: string
  readonly number: string
  readonly pin: string
  readonly person: Person
}

/** Times are in seconds since the epoch. */
export interface Shift {
  /** The extension whose phone rings for the agent. */
  extension: string
  /** Which of the extension's phones rings; without it all do. */
  device?: Device
  began: number
  /** When the pause began; 0 outside pauses. */
  paused: number
  /** The name of the pause's reason; empty for none. */
  reason: string
}

interface AgentEvents {
  loggedIn: [Agent, Shift]
  loggedOff: [Agent]
  /** Emitted after each of the two above, and after every other change of the agent's state. */
  changed: [Agent]
}

const now = () => Math.floor(Date.now() / 1000)

export class Agents extends EventEmitter<AgentEvents> {
  readonly all: Agent[]
  /** The shifts of agents who are at work, by their ids. */
  readonly #shifts: Map<string, Shift>

  constructor(pbx: Records & { company: Company }) {
    super()
    this.all = pbx.company.people.flatMap((person) => {
      const { agent } = person.account
      return agent ? [{ ...agent, id: `Agent/${agent.number}`, person }] : []
    })
    this.#shifts = pbx.keep('agents at work', () => new Map<string, Shift>())
  }

  find(id: string): Agent | undefined {
    return this.all.find((agent) => agent.id === id)
  }

  of(person: Person): Agent | undefined {
    return this.all.find((agent) => agent.person === person)
  }

  /** The agent's shift; nothing for one who is off. */
  shiftOf({ id }: Agent): Readonly<Shift> | undefined {
    return this.#shifts.get(id)
  }

  /** At work, and not in a pause. */
  isAvailable(agent: Agent): boolean {
    return this.shiftOf(agent)?.paused === 0
  }

  statusOf(agent: Agent, busy: boolean): OmniAgentStatus {
    const { began = 0, paused = 0, reason = '' } = this.shiftOf(agent) ?? {}
    const state = paused ? AgentState.PAUSED : began ? AgentState.ONLINE : AgentState.OFFLINE
    return { state, login_time: began, busy, pause_time: paused, pause_reason: reason }
  }

  login(agent: Agent, extension = agent.person.extension, device?: Device): void {
    const shift: Shift = {
      extension,
      began: now(),
      paused: 0,
      reason: '',
      ...(device !== undefined && { device }),
    }
    this.#shifts.set(agent.id, shift)
    this.emit('loggedIn', agent, shift)
    this.emit('changed', agent)
  }

  /** Begins a pause. Nothing happens if the agent is off. */
  pause(agent: Agent, reason = ''): void {
    this.#change(agent, { paused: now(), reason })
  }

  resume(agent: Agent): void {
    this.#change(agent, { paused: 0, reason: '' })
  }

  logoff(agent: Agent): void {
    if (!this.#shifts.delete(agent.id)) return
    this.emit('loggedOff', agent)
    this.emit('changed', agent)
  }

  #change(agent: Agent, change: Partial<Shift>): void {
    const shift = this.#shifts.get(agent.id)
    if (!shift) return
    Object.assign(shift, change)
    this.emit('changed', agent)
  }
}
