// An action for each line of the table, such as `setMirrorMyVideo`. It sets the preference and saves it.
import { capitalize } from 'vue'
import type { ActionContext } from '#ui/state/operations.ts'
import type { mutations } from '#ui/state/preferences/mutations.ts'
import { save } from '#ui/state/preferences/saved.ts'
import type { PreferencesState } from '#ui/state/preferences/state.ts'
import { linesOf, sections, type Section, type Values } from '#ui/state/preferences/table.ts'

export type Context = ActionContext<PreferencesState, typeof mutations>

export type Setter<Value> = (context: Context, value: Value) => void

type Line = {
  [S in Section]: {
    [Name in keyof Values[S]]: { name: Name & string; value: Values[S][Name] }
  }[keyof Values[S]]
}[Section]

type Setters = {
  [One in Line as `set${Capitalize<One['name']>}`]: Setter<One['value']>
}

export const setters = Object.fromEntries(
  sections.flatMap((section) =>
    linesOf(section).map(([name, { read }]) => [
      `set${capitalize(name)}`,
      ({ commit }: Context, wish: unknown) => {
        const value = read(wish)
        commit('SET_PREFERENCE', { section, name, value })
        save(section, name, value)
      },
    ]),
  ),
) as Setters
