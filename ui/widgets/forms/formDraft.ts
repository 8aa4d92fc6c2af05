// What a form holds outlives a lost link, which takes the whole screen away: whoever opens the form again finds it.
import { onScopeDispose, ref, toValue, type MaybeRefOrGetter, type Ref } from 'vue'
import { drafts } from '#ui/foundation/drafts.ts'
import { shouldReconnect } from '#ui/session/identity/reconnect.ts'
import { store } from '#ui/state/store.ts'

/** Whether what goes now is taken away by a lost link, and not left by the user. */
export const isLinkLost = (): boolean => !store.getters.isUserAuthenticated && shouldReconnect()

/**
 * Leaving the form in any other way gives its values up; while they are undefined there is nothing to keep.
 * @param key names the form, and what it is about
 * @param start what it begins with when nothing was interrupted
 */
export function useFormDraft<Values>(
  key: MaybeRefOrGetter<string>,
  start: () => Values,
): { values: Ref<Values>; isInterrupted: boolean } {
  const isInterrupted = drafts.forms.has(toValue(key))
  const values = ref(isInterrupted ? drafts.forms.get(toValue(key)) : start()) as Ref<Values>
  drafts.forms.delete(toValue(key))
  onScopeDispose(() => {
    if (isLinkLost() && values.value !== undefined) drafts.forms.set(toValue(key), values.value)
  })
  return { values, isInterrupted }
}
