// Names of outside callers who have left a message, as a CRM or the contact book knows them.
import { shallowReactive } from 'vue'
import { isExternalNumber } from '#ui/calls/engine/callmanager/callerNames.ts'
import type { ContactMatch } from '#ui/calls/engine/records/contactMatch.ts'
import { engine } from '#ui/state/engines/engines.ts'

/** By the caller's number; null while the search runs, and when it has found nobody. */
const voicemailContactMatches = shallowReactive(new Map<string, ContactMatch | null>())
let clearings = 0

export const getVoicemailContactMatch = (number: string): ContactMatch | undefined =>
  voicemailContactMatches.get(number) ?? undefined

/** Searches once for each number. */
export async function matchCaller(number: string): Promise<void> {
  if (!/\d/.test(number) || !isExternalNumber(number)) return
  if (voicemailContactMatches.has(number)) return
  voicemailContactMatches.set(number, null)
  const asked = clearings
  const match = await engine('integrations').matchContactByNumber(number)
  // Another user may have signed in meanwhile.
  if (asked === clearings) voicemailContactMatches.set(number, match)
}

export function clearVoicemailMatchCache(): void {
  clearings++
  voicemailContactMatches.clear()
}
