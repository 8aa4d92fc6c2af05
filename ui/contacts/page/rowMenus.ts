// The menus of the tables' rows: which row has one open, and when they all close.
import { useEventListener, useThrottleFn } from '@vueuse/core'
import { onBeforeUnmount, ref } from 'vue'
import type { ExternalContact } from '#ui/contacts/contacts.wire.ts'
import type { ValueList } from '#ui/contacts/page/values.ts'
import { hideAllMenus } from '#ui/kit/menus/menus.ts'
import { loadDataAndOpenContactContextMenu } from '#ui/widgets/contextMenu/loaders.ts'
import type { MenuContact } from '#ui/widgets/contextMenu/slots.ts'

/** What `ContactsDropdownComponent` offers its table. */
export interface RowPanel {
  open: (event: MouseEvent, about: ExternalContact | ValueList) => Promise<void>
}

const SCROLL_THROTTLE_MS = 200

export function useContactContextMenuEventListeners(): void {
  const hideAfterScroll = useThrottleFn(hideAllMenus, SCROLL_THROTTLE_MS, true)
  const first = { capture: true }
  useEventListener(
    document,
    'contextmenu',
    (event) => {
      event.preventDefault()
      hideAllMenus()
    },
    first,
  )
  useEventListener(
    document,
    'scroll',
    ({ target }) => {
      if (!(target instanceof Element && target.closest('.floating-box'))) void hideAfterScroll()
    },
    first,
  )
}

export function useRowMenu() {
  const activeSelectedRowId = ref('')
  const activeDropdownRowId = ref('')

  /**
   * Opens a row's menu. One that is replaced by another doesn't report its end, so it can't clear the row of the newer
   * one.
   */
  function handleRowContextMenu(event: MouseEvent, contact: MenuContact, rowId: string) {
    loadDataAndOpenContactContextMenu(event, contact, () => (activeDropdownRowId.value = ''))
    activeSelectedRowId.value = rowId
    activeDropdownRowId.value = rowId
  }

  onBeforeUnmount(hideAllMenus)
  return { activeSelectedRowId, activeDropdownRowId, handleRowContextMenu }
}
