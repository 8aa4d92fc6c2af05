// With a thread open there are two composers. The shortcuts belong to the one that had the focus last.
import { onScopeDispose } from 'vue'

/** The composers in the page. The last one owns the shortcuts. */
const composers: symbol[] = []

export function useShortcutOwner() {
  const self = Symbol('composer')

  function leave(): void {
    if (composers.includes(self)) composers.splice(composers.indexOf(self), 1)
  }

  function claim(): void {
    leave()
    composers.push(self)
  }

  composers.unshift(self)
  onScopeDispose(leave)
  return { claim, isOwner: () => composers.at(-1) === self }
}
