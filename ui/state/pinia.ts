// Where the page's small named stores live. They work from anywhere, also before the page is mounted.
import { createPinia, setActivePinia, type StateTree } from 'pinia'
import { createApp } from 'vue'
import { onEnd, takeBack, type End, type Ends } from '#ui/foundation/endings.ts'

declare module 'pinia' {
  export interface DefineStoreOptionsBase<S extends StateTree, Store> {
    /** When the state ends. A store with a setup function says it in one word, and has a `$reset` of its own. */
    ends: Ends<S>
  }
}

export const pinia = createPinia()
setActivePinia(pinia)
// A plugin counts only once an app has the stores, and some are used before the page has mounted its own.
createApp({}).use(pinia)

pinia.use(({ store, options }) => {
  // The compiler asks for `ends` only where the store is one record of options.
  if (!('ends' in options)) throw new Error(`The store "${store.$id}" doesn't say when it ends`)
  const { ends, state } = options
  const endWith = (end: End) =>
    state
      ? store.$patch((own) => takeBack(own, { ends, start: state() }, end))
      : ends === end && store.$reset()
  onEnd('link', () => endWith('link'))
  onEnd('user', () => endWith('user'))
})
