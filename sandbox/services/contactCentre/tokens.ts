// The tokens by which the contact-centre service knows an agent. Each tells the edition to which its holder signed in.
import type { Person } from '#sandbox/company/company.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { Tokens } from '#sandbox/server/tokens.ts'

const SUPERVISOR_EDITION = 4

export class OmniTokens {
  readonly #agents: Tokens
  readonly #supervisors: Tokens

  constructor(pbx: Pbx) {
    this.#agents = new Tokens(pbx, 'agent')
    this.#supervisors = new Tokens(pbx, 'supervisor')
  }

  issue(person: Person, edition: number): string {
    return (edition === SUPERVISOR_EDITION ? this.#supervisors : this.#agents).issue(person)
  }

  find(token: string): { person: Person; isSupervisor: boolean } | undefined {
    const supervisor = this.#supervisors.find(token)
    const person = supervisor ?? this.#agents.find(token)
    return person && { person, isSupervisor: supervisor !== undefined }
  }
}
