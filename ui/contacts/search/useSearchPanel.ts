// Opens and closes the panel of the contact search and its department chooser.
import { useEventListener } from '@vueuse/core'
import { nextTick, onScopeDispose, ref, watch, type Ref } from 'vue'
import { INCOMING_CALL_FOCUS } from '#ui/calls/engine/callmanager/proxyCalls.ts'
import { isFocusReturning, rememberFocus, returnFocus } from '#ui/kit/keys/focusReturn.ts'
import { holdFocus } from '#ui/kit/keys/user.ts'
import { useEscapeKey } from '#ui/kit/keys/useEscapeKey.ts'
import { useKeyboardShortcut } from '#ui/kit/keys/useKeyboardShortcut.ts'
import { hideAllMenus } from '#ui/kit/menus/menus.ts'
import { NOTIFICATION_CLICK } from '#ui/notifications/engine/customNotification.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { contextmenu } from '#ui/widgets/contextMenu/slots.ts'
import { useInterruptedInput } from '#ui/widgets/forms/formDraft.ts'

type ElementRef<Kind> = Readonly<Ref<Kind | null>>

/** A row's menu is part of the search, though it stands elsewhere in the page. */
const isInMenu = (target: EventTarget | null) =>
  target instanceof Element && !!target.closest('[role="menu"], .context-menu')

export function useSearchPanel(root: ElementRef<HTMLElement>, input: ElementRef<HTMLInputElement>) {
  const isOpen = ref(false)
  const isChooserOpen = ref(false)
  const { values: query } = useInterruptedInput('search', () => '')
  let isSecondaryPress = false
  /**
   * Whether the press has closed a menu. The click that follows was meant for just that, so it doesn't close the panel,
   * too.
   */
  let didPressCloseMenu = false
  let isClosedByCall = false
  /** An item of a row's menu was chosen, and the search is about to close. */
  let isLeaving = false

  function open(): void {
    isOpen.value = true
    input.value?.focus()
  }

  function close(): void {
    const wasOpen = isOpen.value
    isOpen.value = isChooserOpen.value = isLeaving = false
    query.value = ''
    if (wasOpen) hideAllMenus()
    input.value?.blur()
  }

  /** Closes the search after a choice. What opens then takes the focus from where it was before the search. */
  function leave(): void {
    const hadFocus = root.value?.contains(document.activeElement)
    close()
    if (hadFocus && root.value) returnFocus(root.value)
  }

  function closeChooser(): void {
    isChooserOpen.value = false
    void nextTick(() => input.value?.focus())
  }

  function closeTopmost(): void {
    if (isChooserOpen.value) closeChooser()
    else close()
  }

  /**
   * Closes the topmost part at Escape. After the last one, the focus goes back to where it came from, once all who
   * listen for the key have heard it.
   */
  function answerEscape(): void {
    const isLast = isOpen.value && !isChooserOpen.value
    closeTopmost()
    if (isLast) void nextTick(() => root.value && returnFocus(root.value))
  }

  const inputListeners = {
    pointerdown({ button, ctrlKey }: PointerEvent): void {
      isSecondaryPress = button === 2 || (button === 0 && ctrlKey)
      isChooserOpen.value = false
      if (!isSecondaryPress) open()
    },
    contextmenu: () => (isSecondaryPress = false),
    focus({ relatedTarget }: FocusEvent): void {
      if (isFocusReturning()) return
      if (root.value && !root.value.contains(relatedTarget as Node | null))
        rememberFocus(root.value, relatedTarget as Element | null)
      if (!isSecondaryPress) open()
    },
    paste: open,
  }

  function answerPanelClick({ target }: MouseEvent): void {
    const isOnRow = target instanceof Element && target.closest('[role="row"]')
    if (!isOnRow && !didPressCloseMenu) closeTopmost()
  }

  function answerClick(event: MouseEvent): void {
    const { target } = event
    if (!isOpen.value || (root.value && event.composedPath().includes(root.value))) return
    if (!isInMenu(target)) closeTopmost()
    else if ((target as Element).closest('[role="menuitem"]:not([aria-haspopup])')) {
      // The item has to act before its menu closes.
      isLeaving = true
      setTimeout(leave)
    }
  }

  useEventListener('pointerdown', () => (didPressCloseMenu = !!contextmenu.contactContextMenuData), {
    capture: true,
  })
  useEventListener('click', answerClick, { capture: true })
  useEventListener('keyup', ({ key, target }) => {
    if (key === 'Tab' && isOpen.value && !root.value?.contains(target as Node) && !isInMenu(target)) close()
  })

  // At an incoming call the window comes to the front, which gives the focus back to the field. That would open the
  // search again.
  useEventListener(window, INCOMING_CALL_FOCUS, () => {
    isClosedByCall = true
    close()
  })
  useEventListener('focus', () => {
    if (isClosedByCall) close()
    isClosedByCall = false
  })

  onScopeDispose(emitter.on('make-call', leave))
  // The search stands above all screens, and would take what the user types to whoever the notification leads to.
  useEventListener(window, NOTIFICATION_CLICK, leave)
  holdFocus(() => isOpen.value && !isLeaving && !!root.value?.contains(document.activeElement))
  useEscapeKey(answerEscape, { active: isOpen })
  useKeyboardShortcut(
    'Mod+K',
    () => {
      isChooserOpen.value = false
      hideAllMenus()
      open()
      input.value?.select()
    },
    { allowInInputs: true },
  )
  watch(query, (text) => text && open())

  return { isOpen, isChooserOpen, query, open, leave, closeChooser, inputListeners, answerPanelClick }
}
