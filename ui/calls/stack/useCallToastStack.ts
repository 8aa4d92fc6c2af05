// Which cards the stack shows, and in which order.
import { computed, reactive, ref } from 'vue'
import type { CallCard } from '#ui/calls/stack/callCard.ts'

export function useCallToastStack(cards: () => readonly CallCard[]) {
  const expanded = ref(true)
  const hiddenKeys = reactive(new Set<string>())

  /** Calls on hold come last. */
  const displaySessions = computed(() =>
    cards()
      .filter(({ key }) => !hiddenKeys.has(key))
      .sort((a, b) => Number(a.softphone_options.onHold) - Number(b.softphone_options.onHold)),
  )

  return {
    expanded,
    displaySessions,
    shownSessions: computed(() =>
      expanded.value ? displaySessions.value : displaySessions.value.slice(0, 1),
    ),
    toggleExpanded: () => void (expanded.value = !expanded.value),
    /** The call that the user opens leaves the stack, and the one opened before comes back. */
    hideOnly({ key }: CallCard): void {
      hiddenKeys.clear()
      hiddenKeys.add(key)
    },
    clearHidden: () => hiddenKeys.clear(),
  }
}

export type CallToastStackState = ReturnType<typeof useCallToastStack>
