// The list of conferences as the user sees it: its order, what it hides, and what its entries are called.
import type { Conference } from '#ui/calls/engine/records/conference.ts'
import { t, useAppLocale } from '#ui/foundation/internationalisation.ts'
import { store } from '#ui/state/store.ts'

const { collator } = useAppLocale()

export function conferenceName({ number, name, dynamic_conf }: Conference): string {
  if (dynamic_conf === 1) return t('call.instant-conference')
  return number ? name : t('conference.new-instant-conference')
}

/** The PBX may keep instant conferences from those who were never asked into them. */
function isHidden({ participants }: Conference): boolean {
  const isPrivate = store.getters.getCorvaneAdditionalOptionsFieldValue('hide_conferences') === '1'
  return isPrivate && !participants.some(({ cid }) => cid === store.state.currentUser.extension)
}

/** The way to a new instant conference, the rooms by name, then the instant conferences that run. */
export function listedConferences(): Conference[] {
  const { conferences } = store.state.conferencing
  const rooms = conferences.filter(({ number, dynamic_conf }) => number && !dynamic_conf)
  return [
    ...conferences.filter(({ number }) => !number),
    ...rooms.sort((a, b) => collator.value.compare(a.name, b.name)),
    ...conferences.filter((one) => one.number && one.dynamic_conf && !isHidden(one)),
  ]
}
