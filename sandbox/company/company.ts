// One run's copy of the demo company: its people with what the PBX adds to them.
import { randomBytes } from 'node:crypto'
import { departments, echo, people, type PersonRecord } from './people.ts'

export const domain = 'larkfield.test'

/** What all demo accounts start with. */
export const demoPassword = 'larkfield'

export interface Person extends PersonRecord {
  /** The identity in chats; it names the user's files, too. */
  userId: string
  email: string
  password: string
  /** The password of the extension's phone. */
  secret: string
  /** User editions that the person may use: 1 Business, 2 Agent, 4 Supervisor. */
  editions: number[]
}

export class Company {
  readonly departments = departments
  readonly people: Person[] = people.map(hire)
  readonly echo: Person = hire(echo)
  /** Who is in the directory. */
  readonly everybody: Person[] = [...this.people, this.echo]

  /** By e-mail address, in whatever case; Echo has no account. */
  findAccount(email: string): Person | undefined {
    return this.people.find((person) => person.email === email.toLowerCase())
  }
}

function hire(record: PersonRecord): Person {
  return {
    ...record,
    userId: `larkfield-${record.extension}`,
    email: `${record.mailbox}@${domain}`,
    password: demoPassword,
    secret: randomBytes(16).toString('hex'),
    editions: [1],
  }
}
