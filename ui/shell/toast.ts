// Short notices at the edge of the window. What shows them is loaded with the first one.
import { markRaw, ref, type Component } from 'vue'
import type { toast as Sonner } from 'vue-sonner'

export type ToastKind = 'success' | 'error' | 'info' | 'warning'

export interface ToastOptions {
  /** A toast of the same id is replaced. */
  id?: string
  /** How long it shows in milliseconds; Infinity until it is dismissed. */
  timeout?: number
  position?: 'top-right' | 'top-center'
}

const TIMEOUT = 3000

/** Whether the page has anything to show yet. */
export const isToastWanted = ref(false)

const { promise: stage, resolve: openStage } = Promise.withResolvers<{
  sonner: typeof Sonner
  message: Component
}>()
/** For the component that shows toasts. */
export { openStage }

let lastId = 0

function show(kind: ToastKind, text: string, { id, timeout = TIMEOUT, position }: ToastOptions = {}): string {
  const ownId = id ?? `toast-${++lastId}`
  isToastWanted.value = true
  void stage.then(({ sonner, message }) => {
    const isShown = sonner
      .getToasts()
      .some((other) => 'componentProps' in other && (other.componentProps as { text?: string }).text === text)
    if (isShown) return
    sonner.custom(markRaw(message), {
      id: ownId,
      duration: timeout,
      position,
      componentProps: { kind, text },
    })
  })
  return ownId
}

export const toast = {
  success: (text: string, options?: ToastOptions) => show('success', text, options),
  error: (text: string, options?: ToastOptions) => show('error', text, options),
  info: (text: string, options?: ToastOptions) => show('info', text, options),
  warning: (text: string, options?: ToastOptions) => show('warning', text, options),

  /** Shows a component, as one with a question and its answers; its events are properties like `onAccept`. */
  custom(component: Component, props: Record<string, unknown>, options: ToastOptions = {}): string {
    const { id = `toast-${++lastId}`, timeout = TIMEOUT, position } = options
    isToastWanted.value = true
    void stage.then(({ sonner }) =>
      sonner.custom(markRaw(component), { id, duration: timeout, position, componentProps: props }),
    )
    return id
  },

  dismiss(id: string): void {
    if (isToastWanted.value) void stage.then(({ sonner }) => sonner.dismiss(id))
  },
}
