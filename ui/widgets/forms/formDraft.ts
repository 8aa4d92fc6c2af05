// What a form holds outlives the screen that shows it: whoever opens the form again finds it.
import { isRef, onScopeDispose, ref, toValue, unref, type MaybeRefOrGetter, type Ref } from 'vue'
import { drafts, notOverReload, draftKeepers, takeLeft } from '#ui/foundation/drafts.ts'
import { shouldReconnect } from '#ui/session/identity/reconnect.ts'
import { store } from '#ui/state/store.ts'

/** Whether what goes now is taken away by a lost link, and not left by the user. */
export const isLinkLost = (): boolean => !store.getters.isUserAuthenticated && shouldReconnect()

interface FormDraft<Values> {
  values: Ref<Values>
  /** There were values from before. */
  isInterrupted: boolean
  /** The user has saved or given up what it holds, perhaps on another screen by now. */
  end: () => void
}

/** @param keep gives what the next one is to find, if anything */
function takeUp<Values>(
  key: MaybeRefOrGetter<string>,
  start: () => Values,
  keep: (values: Ref<Values>) => Ref<unknown> | undefined,
): FormDraft<Values> {
  const kept = drafts.forms.get(toValue(key))
  drafts.forms.delete(toValue(key))
  // What was on its way may have been done meanwhile.
  const left = unref(kept)
  const isInterrupted = left !== undefined
  const values = (isInterrupted && isRef(kept) ? kept : ref(takeLeft(start(), left))) as Ref<Values>
  const isTouched = () => JSON.stringify(values.value) !== JSON.stringify(start())
  const hasEnded = ref(false)
  function leave(forms: Map<string, unknown>): void {
    const next = hasEnded.value || !isTouched() ? undefined : keep(values)
    if (next) forms.set(toValue(key), next)
  }
  draftKeepers.add(leave)
  onScopeDispose(() => {
    draftKeepers.delete(leave)
    leave(drafts.forms)
  })
  function end(): void {
    hasEnded.value = true
    if (drafts.forms.get(toValue(key)) === values) drafts.forms.delete(toValue(key))
  }
  return { values, isInterrupted, end }
}

/**
 * For a form that is saved: its values wait for the user through a lost link, a reload and a glance at something else, until
 * `end`.
 * @param key names the form, and what it is about
 * @param start what it begins with
 */
export const useFormDraft = <Values>(key: MaybeRefOrGetter<string>, start: () => Values): FormDraft<Values> =>
  takeUp(key, start, (values) =>
    store.getters.isUserAuthenticated || shouldReconnect() ? values : undefined,
  )

/** For whether a form shows, beside another draft for what is in it: after a reload it waits until the user opens it. */
export function useOpenForm<Values>(key: string, start: () => Values): Ref<Values> {
  notOverReload.add(key)
  return useFormDraft(key, start).values
}

/**
 * For a search and the like, which the user gives up by leaving it: only a lost link keeps it, as it was in that moment. The
 * field that goes with the screen changes it once more.
 */
export const useInterruptedInput = <Values>(
  key: MaybeRefOrGetter<string>,
  start: () => Values,
): FormDraft<Values> => takeUp(key, start, (values) => (isLinkLost() ? ref(values.value) : undefined))
