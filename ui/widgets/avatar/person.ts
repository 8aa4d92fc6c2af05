// What an avatar knows of a person, and the initials and colour that stand for one without a photo.
import { t } from '#ui/foundation/internationalisation.ts'
import { stringToHash } from '#ui/widgets/avatar/stringToHash.ts'

/** A directory contact, or any other record of somebody. */
export interface Person {
  /** The photo's address. */
  readonly avatar?: string
  readonly displayName?: string
  readonly name?: string
  readonly email?: string
  readonly extension?: string
  /** The person's id in a meeting. */
  readonly uuid?: string
}

/** How a picker shows somebody. */
export const SelectionState = {
  NONE: 'none',
  HOVERED: 'hovered',
  SELECTED: 'selected',
  /** Chosen, and can't be taken out. */
  SELECTED_LOCKED: 'selected-locked',
} as const
export type SelectionState = (typeof SelectionState)[keyof typeof SelectionState]

/** The colours of avatars, as hues: each theme says how light and how strong they are. */
const AvatarHues = [20, 60, 100, 150, 195, 245, 290, 335]

export const hueOf = (key: string): number | undefined => AvatarHues[stringToHash(key, AvatarHues.length)]

/** The initials of a person. They are empty for a bare number, and for "No name", which is nobody's. */
export function initialsOf({ displayName, name, email = '' }: Person): string {
  const fullName = displayName?.trim() || name?.trim()
  if (fullName && (!/\p{L}/u.test(fullName) || fullName === t('common.no-name'))) return ''
  if (fullName) return firstLetters(fullName.normalize().match(/[\p{L}\p{N}_][\p{L}\p{M}\p{N}_]*/gu) ?? [])
  const pieces = email.replace(/@.*/s, '').trim().split('.').filter(Boolean)
  return firstLetters(pieces.length === 1 ? Array.from(pieces.join('')) : pieces)
}

function firstLetters(words: string[]): string {
  return words
    .slice(0, 2)
    .map(([letter]) => letter)
    .join('')
    .toUpperCase()
}
