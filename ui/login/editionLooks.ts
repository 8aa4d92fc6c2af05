// How each user edition is shown.
import type { MessageKey } from '#ui/foundation/internationalisation.ts'
import { Edition } from '#ui/session/records/edition.ts'
import type { IconName } from '#ui/kit/icons/icons.ts'

interface EditionLook {
  title: MessageKey
  icon: IconName
}

export const editionLooks: Record<Edition, EditionLook> = {
  [Edition.BUSINESS]: { title: 'editions.business', icon: 'edition-business' },
  [Edition.AGENT]: { title: 'editions.agent', icon: 'edition-agent' },
  [Edition.SUPERVISOR]: { title: 'editions.supervisor', icon: 'edition-supervisor' },
}
