// Adds the engine of contacts to the page.
import { takeNumbersAnswer } from '#ui/contacts/engine/ownNumbers.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'

export const contacts = { takeNumbersAnswer }

registerEngine('contacts', contacts)
