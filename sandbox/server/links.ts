// Who is signed in to a server, and over which links. Each server has a register of its own.
import type { Person } from '#sandbox/company/company.ts'

interface Link {
  /** The person who is signed in over the link; undefined for a guest. */
  readonly person: Person | undefined
  send(frame: unknown): void
}

export class Links<Each extends Link> extends Set<Each> {
  of(person: Person): Each[] {
    return [...this].filter((link) => link.person === person)
  }

  /** Sends a frame over all links of a person, or over everybody's. */
  tell(frame: Parameters<Each['send']>[0], person?: Person): void {
    for (const link of person ? this.of(person) : this) link.send(frame)
  }
}
