// A menu as data: what it offers is a plain function of its item, and each action holds on to what it is about.
import type { IconName } from '#ui/kit/icons/icons.ts'

export interface MenuEntry {
  text: string
  icon?: IconName | undefined
  /** An entry with neither this nor a submenu shows as disabled. */
  choose?: (() => unknown) | undefined
  submenu?: readonly MenuEntry[]
  isDanger?: boolean
  /** The entry has a line above it. */
  startsGroup?: boolean
}

/** For entries written as `condition && entry`. */
export type MaybeEntry = MenuEntry | false | '' | null | undefined

/** The entries that apply, with a line between the groups. */
export function entriesOf(...groups: readonly MaybeEntry[][]): MenuEntry[] {
  return groups.flatMap((group) =>
    group.filter((entry) => !!entry).map((entry, at) => ({ ...entry, startsGroup: at === 0 })),
  )
}
