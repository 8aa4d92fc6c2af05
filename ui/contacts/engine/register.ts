// Adds the engine of contacts to the page.
import { lowerFlags } from '#ui/contacts/engine/busyFlags.ts'
import { ContactService } from '#ui/contacts/engine/contactService.ts'
import { abandonOwnNumbers, takeNumbersAnswer } from '#ui/contacts/engine/ownNumbers.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'

export const contacts = {
  takeNumbersAnswer,
  clearState(): void {
    abandonOwnNumbers()
    ContactService.getInstance().clearState()
    lowerFlags()
  },
}

registerEngine('contacts', contacts)
