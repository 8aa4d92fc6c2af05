// Binds controls to preferences: `const meeting = usePreferences('meeting')`, then `v-model="meeting.mirrorMyVideo"`.
import { capitalize } from 'vue'
import type { Section, Values } from '#ui/state/preferences/table.ts'
import { dispatch, store } from '#ui/state/store.ts'

/** `dispatch` without the compiler's checks, since the names of the actions are put together here. */
const run = dispatch as (action: string, value: unknown) => Promise<unknown>

/** The signed-in user's own, to read and to set. What is set is saved. */
export const usePreferences = <S extends Section>(section: S): Values[S] =>
  new Proxy({} as Values[S], {
    get: (_, name) => Reflect.get(store.state.preferences[section], name) as unknown,
    set(_, name, value) {
      void run(`preferences/set${capitalize(String(name))}`, value)
      return true
    },
  })
