// Keeps what a form holds when its screen is gone: whoever opens the form again finds it.
import { isRef, onScopeDispose, ref, toValue, unref, type MaybeRefOrGetter, type Ref } from 'vue'
import { drafts, notOverReload, draftKeepers, takeLeft } from '#ui/foundation/drafts.ts'
import { shouldReconnect } from '#ui/session/identity/reconnect.ts'
import { store } from '#ui/state/store.ts'

/** Whether a screen that is going now is taken away by a lost link, and not left by the user. */
export const isLinkLost = (): boolean => !store.getters.isUserAuthenticated && shouldReconnect()

interface FormDraft<Values> {
  values: Ref<Values>
  /** Whether there were values from before. */
  isInterrupted: boolean
  /** Forgets the values, once the user has saved them or given them up. That may be after they have left the screen. */
  end: () => void
}

/** @param keep gives the values that the next form is to find, if any */
function takeUp<Values>(
  key: MaybeRefOrGetter<string>,
  start: () => Values,
  keep: (values: Ref<Values>) => Ref<unknown> | undefined,
): FormDraft<Values> {
  const kept = drafts.forms.get(toValue(key))
  drafts.forms.delete(toValue(key))
  // A value that was on its way to the server may have arrived there meanwhile.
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
 * For a form that the user saves. Its values wait through a lost link, a reload and a glance at another screen, until
 * `end`.
 * @param key names the form, and what it is about
 * @param start gives the values that the form begins with
 */
export const useFormDraft = <Values>(key: MaybeRefOrGetter<string>, start: () => Values): FormDraft<Values> =>
  takeUp(key, start, (values) =>
    store.getters.isUserAuthenticated || shouldReconnect() ? values : undefined,
  )

/**
 * Keeps whether a form shows, while another draft keeps what is in it. After a reload the form waits until the user
 * opens it.
 */
export function useOpenForm<Values>(key: string, start: () => Values): Ref<Values> {
  notOverReload.add(key)
  return useFormDraft(key, start).values
}

/**
 * For a search and the like, which the user gives up by leaving it. Only a lost link keeps the value, as a copy from
 * that moment: the field that is taken away with the screen changes it once more.
 */
export const useInterruptedInput = <Values>(
  key: MaybeRefOrGetter<string>,
  start: () => Values,
): FormDraft<Values> => takeUp(key, start, (values) => (isLinkLost() ? ref(values.value) : undefined))
