// What a menu offers the items and submenus inside it.
import type { InjectionKey, Ref } from 'vue'

export interface DropdownMenuContext {
  /** Whether choosing an item closes the menu. */
  closeOnSelect: Readonly<Ref<boolean>>
  /** Closes after a choice: the focus stays where the chosen action puts it. */
  close(): void
  /** A nested submenu floats outside the menu's element, yet a click in it is a click in the menu. */
  registerChildPopper(element: HTMLElement): void
  unregisterChildPopper(element: HTMLElement): void
  /** Of a submenu: forget that the pointer has left it. */
  cancelHide?(): void
}

export const BaseDropdownMenuKey: InjectionKey<DropdownMenuContext> = Symbol('BaseDropdownMenu')
