// What a tab strip gives everything inside it.
import type { InjectionKey, Ref } from 'vue'

export const selectTabKey: InjectionKey<(tab: number) => void> = Symbol('selectTab')
export const activeTabKey: InjectionKey<Readonly<Ref<number>>> = Symbol('activeTab')
