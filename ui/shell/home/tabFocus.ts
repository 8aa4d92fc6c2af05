// Keeps the store told whether the user is looking at this page.
import { useWindowFocus } from '@vueuse/core'
import { watch } from 'vue'
import { commit } from '#ui/state/store.ts'

export function useTabFocus(): void {
  watch(useWindowFocus(), (tabFocused) => commit('SET_FIELDS', { tabFocused }), {
    immediate: true,
    flush: 'sync',
  })
}
