// Reads the record of a group's icon. It comes as a text that another user's program wrote, and may be anything.
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import { parseRecord } from '#ui/foundation/checks.ts'
import { hasForm } from '#ui/foundation/forms.ts'
import type { GroupIconFile } from '#ui/widgets/avatar/groupIcons.ts'

/** Gives null for a text that is empty or isn't a file's record. */
export function readGroupIcon({ group }: ChatSession): GroupIconFile | null {
  const file = parseRecord(group?.icon?.trim() ?? null)
  return hasForm(file, { texts: ['name', 'thumbnail'] }) ? file : null
}
