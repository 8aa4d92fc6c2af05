// A panel that a button opens and closes. Whoever leaves the panel with the keyboard is back at the button.
import { ref } from 'vue'

export function useDropdown() {
  const isOpen = ref(false)
  let button: HTMLElement | null = null

  function close(): void {
    isOpen.value = false
    // The panel stands beside its button. A click elsewhere has taken the focus there.
    if (button?.parentElement?.contains(document.activeElement)) button.focus()
  }

  function toggle(event: MouseEvent): void {
    // The panel would take the click, too, as one outside of it.
    event.stopPropagation()
    button = event.currentTarget as HTMLElement
    if (isOpen.value) close()
    else isOpen.value = true
  }

  return { isOpen, toggle, close }
}
