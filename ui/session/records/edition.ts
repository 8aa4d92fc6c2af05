// The user editions: what kind of work an account is for. Agents and supervisors work in the contact centre.

export const Edition = { BUSINESS: 1, AGENT: 2, SUPERVISOR: 4 } as const
export type Edition = (typeof Edition)[keyof typeof Edition]

export const EditionName: Record<Edition, string> = {
  [Edition.BUSINESS]: 'Business',
  [Edition.AGENT]: 'Agent',
  [Edition.SUPERVISOR]: 'Supervisor',
}

export function isEdition(value: unknown): value is Edition {
  return Object.values<unknown>(Edition).includes(value)
}

/** These editions need an agent number to sign in. */
export function isContactCentreEdition(edition: unknown): boolean {
  return edition === Edition.AGENT || edition === Edition.SUPERVISOR
}

export const isValidAgentNumber = (number: string): boolean => /^\d{1,4}$/.test(number)
